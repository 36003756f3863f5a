/** Keeps what the user has put into a form until it is submitted. */
import { onMounted, watch } from 'vue'
import { Dialog } from './dialog'
import { StorageUtil } from './pageStorage'

/**
 * Call it while the form is set up, with its live value. The draft comes back when the form is shown, after a question
 * if `confirmText` asks one.
 */
export function dataAutoSaveDraft(key: string, target: object, { type = 'object', confirmText = '' } = {}) {
  const agree = async () => void (confirmText && (await Dialog.confirm(confirmText)))

  async function load() {
    if (type === 'array') {
      const draft = StorageUtil.getArray(key)
      if (!draft.length) return
      await agree()
      const list = target as unknown[]
      list.splice(0, list.length, ...draft)
    } else if (type === 'object') {
      const draft = StorageUtil.getObject(key)
      if (!Object.keys(draft).length) return
      await agree()
      Object.assign(target, draft)
    } else throw new Error(`dataAutoSaveDraft: unknown type${type}`)
  }

  watch(target, value => StorageUtil.set(key, value), { deep: true })
  onMounted(load)
  return { load, clearDraft: () => StorageUtil.remove(key) }
}
