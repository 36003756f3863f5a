/** Tells the user something, or asks: toasts in the title bar, and small dialogs. */
import { Loading } from '@element-plus/icons-vue'
import { ElMessage, ElMessageBox, type ElMessageBoxOptions } from 'element-plus'
import { h, ref, type Ref } from 'vue'
import { faultText } from '../../contract/fault'
import { translate } from '../lang'
import { shownError } from './error'

const chineseIn = (text: string) => text.match(/\p{Script=Han}/gu)?.length ?? 0

/**
 * The empty middle of the title bar has room for one line, where it covers nothing. More would lie over the buttons below
 * it, and stands in the corner that has none.
 */
const offset = 4
const placeFor = (text: string) =>
  text.includes('\n') || text.length + chineseIn(text) > 90 ? { placement: 'bottom-left' as const } : { offset }

/** Milliseconds; a Chinese character says as much as several letters. */
const readingTime = (text: string) => Math.max(3000, 60 * text.length + 140 * chineseIn(text))

/** An answer from outside may be a whole page. */
const shorten = (text: string) => (text.length > 500 ? `${text.slice(0, 500)}…` : text)

/** The waiting messages that are still shown, newest last. All callers of the page share them. */
const loadings: { text: Ref<string>; close: () => void }[] = []

/** The failures of this moment. */
const told = new Set<string>()

/** Ends only when the user agrees: whoever waits for a dialog that is cancelled goes no further, and nothing fails. */
const agreed = <T>(answer: Promise<unknown>) =>
  new Promise<T>(go => answer.then(go as (value: unknown) => void, () => {}))

const ask = (message: string, title?: string, options?: ElMessageBoxOptions) =>
  ElMessageBox({
    message,
    title: title || translate('common.tip'),
    showCancelButton: true,
    confirmButtonText: translate('common.confirm'),
    cancelButtonText: translate('common.cancel'),
    closeOnClickModal: false,
    ...options,
  })

const tell = async (content: string, title?: string) => agreed<void>(ask(content, title))

export const Dialog = {
  tipSuccess: (message: string) =>
    void ElMessage({ type: 'success', message, ...placeFor(message), duration: readingTime(message) }),

  /** Takes a failure as it was thrown, too. What two tell in the same moment is shown once. */
  tipError(error: unknown) {
    const whole = shownError(faultText(error))
    console.error('[Dialog.tipError]', whole)
    const message = shorten(whole)
    if (told.has(message)) return
    told.add(message)
    setTimeout(() => told.delete(message), 300)
    ElMessage({ type: 'error', message, ...placeFor(message), duration: readingTime(message) })
  },

  /** What stands behind the awaited answer runs only when the user agrees. */
  confirm: tell,
  alertSuccess: tell,
  alertError: tell,

  /** The user's text. */
  prompt: async (title: string, value = '') =>
    (await agreed<{ value: string }>(ask('', title, { boxType: 'prompt', showInput: true, inputValue: value }))).value,

  /** Every call needs its `loadingOff`, also where the work fails. */
  loadingOn(message?: string) {
    const text = ref(message || translate('common.loadingDots'))
    const { close } = ElMessage({
      message: () => h('span', text.value),
      icon: h(Loading, { class: 'is-loading' }),
      duration: 0,
      offset,
    })
    loadings.push({ text, close })
  },
  loadingUpdate(message: string) {
    if (loadings.length) loadings[0].text.value = message
  },
  loadingOff: () => loadings.pop()?.close(),
}
