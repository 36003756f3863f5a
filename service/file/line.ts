/** Texts line by line: reading them, following one that grows, and adding to one. */
import { createReadStream } from 'node:fs'
import { appendFile, type FileHandle, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { StringDecoder } from 'node:string_decoder'
import { setTimeout as pause } from 'node:timers/promises'
import { Fault } from '../../contract/fault'
import { makeFolder } from '../replace'
import { exists } from './content'
import type { TextLine, TextWatcher } from './world'

const stepBytes = 16384
const restMs = 1000

/** Takes bytes as they come and gives back the lines that they complete, without their "\n". */
function lineSplitter() {
  const decoder = new StringDecoder('utf8')
  let rest = ''
  return {
    push(chunk: Buffer) {
      const lines = decoder.write(chunk).split('\n')
      lines[0] = rest + lines[0]
      rest = lines.pop()!
      return lines
    },
    end: () => rest + decoder.end(),
    /** What an unfinished line shows that its program writes over by "\r", such as a bar of progress. */
    rewritten() {
      const texts = rest.slice(-stepBytes).split('\r')
      return texts.length > 1 ? texts.findLast(text => text.trim()) : undefined
    },
  }
}

export async function readLine(path: string, callback: (line: string) => void) {
  if (!(await exists(path))) return
  const splitter = lineSplitter()
  for await (const chunk of createReadStream(path)) for (const line of splitter.push(chunk)) callback(line)
  const last = splitter.end()
  if (last) callback(last)
}

/**
 * Follows a text file from its start, or from the last `limit` lines that it has now. Waits for a missing file. A line
 * that writes itself over by "\r" is told as it stands, and again under its number when it has changed.
 */
export function watchText(
  path: string,
  callback: (line: TextLine) => void,
  limit: number,
  failed: (error: unknown) => void,
): TextWatcher {
  if (!path) throw new Fault('path is empty')
  const stopping = new AbortController()
  const { signal } = stopping
  follow(path, callback, limit, signal).catch(error => signal.aborted || failed(error))
  return { stop: () => stopping.abort() }
}

async function follow(path: string, callback: (line: TextLine) => void, limit: number, signal: AbortSignal) {
  while (!(await exists(path))) await pause(restMs, undefined, { signal })
  const file = await open(path)
  try {
    await readGrowing(file, callback, limit, signal)
  } finally {
    await file.close()
  }
}

async function readGrowing(file: FileHandle, callback: (line: TextLine) => void, limit: number, signal: AbortSignal) {
  const tell = (line: TextLine) => signal.aborted || callback(line)
  const splitter = lineSplitter()
  const bytes = Buffer.alloc(stepBytes)
  let position = 0
  let num = 0
  let shown = ''
  let latest: TextLine[] | null = limit > 0 ? [] : null
  while (!signal.aborted) {
    const { bytesRead } = await file.read(bytes, 0, stepBytes, position)
    position += bytesRead
    for (const text of splitter.push(bytes.subarray(0, bytesRead))) {
      const line = { num: num++, text }
      if (!latest) tell(line)
      else if (latest.push(line) > limit) latest.shift()
    }
    if (bytesRead === stepBytes) continue
    latest?.forEach(tell)
    latest = null
    const text = splitter.rewritten()
    if (text && text !== shown) tell({ num, text: (shown = text) })
    await pause(restMs, undefined, { signal })
  }
}

/** For each path, the last text on its way into the file. */
const appending = new Map<string, Promise<void>>()

/** Adds to a file in the order of the calls. */
export function appendText(path: string, text: string): Promise<void> {
  const earlier = appending.get(path) ?? makeFolder(dirname(path))
  // An earlier failure is told to whoever wrote that text.
  const written = earlier.catch(() => {}).then(() => appendFile(path, text))
  appending.set(path, written)
  return written.finally(() => appending.get(path) === written && appending.delete(path))
}
