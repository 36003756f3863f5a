/** Calls back whenever a task of the kind changes, as long as the component is shown. */
import { onMounted, onUnmounted } from 'vue'
import { offChange, onChange, type ChangeListener } from './change'

export function useTaskChange(biz: string, callback: ChangeListener) {
  onMounted(() => onChange(biz, callback))
  onUnmounted(() => offChange(biz, callback))
}
