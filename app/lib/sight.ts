/** Whether the user sees an element, or will as soon as the page moves a little. */
import { computed, onBeforeUnmount, onMounted, ref, watch, type Ref } from 'vue'

/** In a scrolling part of the page, and at the edge of the window. */
const nearby = { scrollMargin: '400px', rootMargin: '400px' }

/** Tells when the element comes into sight and when it leaves. */
export function useSight(element: Readonly<Ref<Element | null>>, tell: (inSight: boolean) => void) {
  const observer = new IntersectionObserver(entries => tell(entries.at(-1)!.isIntersecting), nearby)
  onMounted(() => observer.observe(element.value!))
  onBeforeUnmount(() => observer.disconnect())
}

/**
 * The part of a long list that is drawn: as far as the user has come, at first no more than a window shows. `end` is the
 * element that follows it.
 */
export function useDrawnPart<Item>(items: Readonly<Ref<Item[] | undefined>>, end: Readonly<Ref<Element | null>>) {
  const count = ref(12)
  const observer = new IntersectionObserver(entries => {
    if (entries.at(-1)!.isIntersecting && count.value < (items.value?.length ?? 0)) count.value += 24
  }, nearby)
  const drawn = computed(() => items.value?.slice(0, count.value))
  // Observed anew after each piece: on a big screen the end may still be in sight, and would not be told again.
  const look = () => {
    observer.disconnect()
    if (end.value) observer.observe(end.value)
  }
  watch([drawn, end], look, { flush: 'post' })
  onBeforeUnmount(() => observer.disconnect())
  return drawn
}
