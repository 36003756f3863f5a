/** For buttons: does what the user wants, and tells a failure. */
import { Dialog } from './dialog'

/** Answers whether it went well. */
export async function attempt(work: () => Promise<unknown>): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    Dialog.tipError(error)
    return false
  }
}
