/** Whether the user sees an element, or will as soon as the page moves a little. */
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** In a scrolling part of the page, and at the edge of the window. */
const nearby = { scrollMargin: '400px', rootMargin: '400px' }

/** Tells when the element comes into sight and when it leaves. */
export function useSight(element: Readonly<Ref<Element | null>>, tell: (inSight: boolean) => void) {
  const observer = new IntersectionObserver(entries => tell(entries.at(-1)!.isIntersecting), nearby)
  onMounted(() => observer.observe(element.value!))
  onBeforeUnmount(() => observer.disconnect())
}
