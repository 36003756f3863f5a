/** The present time for a component, in milliseconds. */
import { onMounted, onUnmounted, ref } from 'vue'

/** Goes on by itself after so many milliseconds, as long as the component lives. */
export function useNow(pause = 1000) {
  const now = ref(Date.now())
  let timer: ReturnType<typeof setInterval>
  onMounted(() => (timer = setInterval(() => (now.value = Date.now()), pause)))
  onUnmounted(() => clearInterval(timer))
  return now
}
