/** What the buttons of a server's card share. */
import { Dialog } from '../lib/dialog'

/** Does the work; a failure is told to the user. Answers whether it went well. */
export async function attempt(work: () => Promise<unknown>): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    Dialog.tipError(error)
    return false
  }
}
