/** The channel to the host: log lines, the folder of the file hub, and the order to end. */
import type { FromHost, LogEntry, ToHost } from '../../contract/page-process'

const tell = (message: ToHost, sent?: () => void) => {
  if (process.connected) process.send!(message, undefined, undefined, sent)
  else sent?.()
}

export const tellAddress = (address: string) => tell({ type: 'ready', address })

/** Calls back when the host wants this process to end, or is itself gone. */
export function onEnd(end: () => void) {
  process.on('disconnect', end)
  // The host may have gone while this process was still starting.
  if (!process.connected) end()
  process.on('message', (message: FromHost) => {
    if (message.type === 'end') end()
    else questions.get(message.id)?.(message.value)
  })
}

const questions = new Map<number, (value: string) => void>()
let count = 0

const ask = (question: (id: number) => ToHost) =>
  new Promise<string>(resolve => {
    const id = ++count
    questions.set(id, value => {
      questions.delete(id)
      resolve(value)
    })
    tell(question(id))
  })

export const hubRoot = () => ask(id => ({ type: 'hubRoot', id }))
export const listMade = async (path: string) => void (await ask(id => ({ type: 'hubMade', id, path })))

const entries: LogEntry[] = []
let sending: Promise<void> | null = null

export const log = {
  info: (label: string, data?: unknown) => write(['info', label, data]),
  error: (label: string, data?: unknown) => write(['error', label, data]),
}

function write(entry: LogEntry) {
  entries.push(entry)
  sending ??= sendEntries()
}

/** Waits until the host has got every line. */
export const logged = async () => sending

/** In characters. */
const batchSize = 500_000

/**
 * Lines go in batches, the next one only after the last has left: a program that prints a hundred megabytes keeps this
 * process waiting, not the host.
 */
async function sendEntries() {
  while (entries.length) {
    let size = 0
    let count = 0
    while (size < batchSize && count < entries.length) size += lengthOf(entries[count++])
    if (size < batchSize) await new Promise(resolve => setTimeout(resolve, 20))
    await new Promise<void>(sent => tell({ type: 'log', entries: entries.splice(0, count) }, sent))
  }
  sending = null
}

const lengthOf = ([, , data]: LogEntry) => (typeof data === 'string' ? data.length : 1000)
