/** The log files of the model servers' runs. */
import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { appEnv } from '../env'

/** A program's output in the log of its run, and remarks of our own: each of those stands in a line of its own. */
export function createTranscript(write: (text: string) => void) {
  let isLineOpen = false
  function print(text: string) {
    if (text) isLineOpen = !text.endsWith('\n')
    write(text)
  }
  return { print, remark: (text: string) => print(`${isLineOpen ? '\n' : ''}${text}\n`) }
}

/** Takes a data path. Written at once: a program may print faster than its texts could wait for the disk in memory. */
export function appendRunLog(path: string, text: string) {
  const file = join(appEnv.dataRoot, path)
  try {
    mkdirSync(dirname(file), { recursive: true })
    appendFileSync(file, text)
  } catch {
    // A log that cannot be written stops no model.
  }
}
