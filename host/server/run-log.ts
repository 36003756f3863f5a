/** The log files of the model servers' runs. */
import { file } from '../services'

/** What came while its file was being written to. A program may print faster than a disk takes single lines. */
const waiting = new Map<string, string>()

/** Takes a data path. Texts arrive in the file in the order of the calls. */
export async function appendRunLog(path: string, text: string) {
  const before = waiting.get(path)
  waiting.set(path, (before ?? '') + text)
  if (before !== undefined) return
  for (let next; (next = waiting.get(path));) {
    waiting.set(path, '')
    // A log that cannot be written stops no model.
    await file.appendText(path, next, { isDataPath: true }).catch(() => {})
  }
  waiting.delete(path)
}
