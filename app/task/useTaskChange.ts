/** Hears of every change of a kind's tasks, or of all tasks, as long as the component is shown. */
import { onMounted, onUnmounted } from 'vue'
import { offChange, onChange, type ChangeListener } from './change'

export function useTaskChange(biz: string | null, listener: ChangeListener) {
  onMounted(() => onChange(biz, listener))
  onUnmounted(() => offChange(biz, listener))
}
