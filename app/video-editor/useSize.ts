/** The size of an element, as it changes. */
import { onBeforeUnmount, onMounted, reactive, type Ref } from 'vue'
import type { Size } from '../lib/rectangle'

export function useSize(element: Readonly<Ref<HTMLElement | null>>): Size {
  // Both stay 0 until the observer first reports, which happens after mounting.
  const size = reactive({ width: 0, height: 0 })
  const observer = new ResizeObserver(([{ contentRect }]) => {
    size.width = contentRect.width
    size.height = contentRect.height
  })
  // The ref is filled only by mounting; before that `observe` would get null.
  onMounted(() => observer.observe(element.value!))
  onBeforeUnmount(() => observer.disconnect())
  return size
}
