/** The log files of the model servers' runs. */
import { file } from '../services'

/** A program's output in the log of its run, and remarks of our own: each of those stands in a line of its own. */
export function createTranscript(write: (text: string) => void) {
  let isLineOpen = false
  function print(text: string) {
    if (text) isLineOpen = !text.endsWith('\n')
    write(text)
  }
  return { print, remark: (text: string) => print(`${isLineOpen ? '\n' : ''}${text}\n`) }
}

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
