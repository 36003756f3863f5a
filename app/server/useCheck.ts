/** The check of what was entered in a dialog, one at a time. Of one that the user has left nothing is told any more. */
import { ref } from 'vue'
import { Dialog } from '../lib/dialog'

export function useCheck() {
  const isBusy = ref(false)
  let newest = 0

  function leave() {
    newest++
    isBusy.value = false
  }

  async function run(work: (isLeft: () => boolean) => Promise<unknown>) {
    if (isBusy.value) return
    const own = ++newest
    const isLeft = () => own !== newest
    isBusy.value = true
    try {
      await work(isLeft)
    } catch (error) {
      if (!isLeft()) Dialog.tipError(error)
    } finally {
      if (!isLeft()) isBusy.value = false
    }
  }

  return { isBusy, leave, run }
}
