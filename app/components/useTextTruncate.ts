/** Whether a text is wider than the room it has. */
import { nextTick, onMounted, onUnmounted, ref, type Ref } from 'vue'

export function useTextTruncate(): {
  /** Bind it to the element that holds the text. */
  element: Ref<HTMLElement | null>
  truncated: Ref<boolean>
  /** For when the text itself has changed. */
  check: () => Promise<void>
} {
  const element = ref<HTMLElement | null>(null)
  const truncated = ref(false)

  async function check() {
    await nextTick()
    truncated.value = !!element.value && element.value.scrollWidth - element.value.clientWidth > 1
  }

  const observer = new ResizeObserver(check)
  onMounted(() => {
    void check()
    if (element.value) observer.observe(element.value)
  })
  onUnmounted(() => observer.disconnect())
  return { element, truncated, check }
}
