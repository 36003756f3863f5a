/** What the buttons of a server's card share. */
import { faultText } from '../../contract/fault'
import { Dialog } from '../lib/dialog'
import { taskErrorMessage } from '../task/error'

/** Does the work; a failure is told to the user. Answers whether it went well. */
export async function attempt(work: () => Promise<unknown>): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    Dialog.tipError(taskErrorMessage(faultText(error)))
    return false
  }
}
