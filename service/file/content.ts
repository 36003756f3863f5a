/** Reading and writing whole files. */
import { createReadStream } from 'node:fs'
import { readFile, stat, writeFile } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { Fault } from '../../contract/fault'
import { replaceFile } from '../replace'
import { readableFrom, writerTo } from '../stream'
import type { Bytes, Content, FileFacts } from './world'

export const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  )

export const isDirectory = (path: string) =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )

export async function facts(path: string): Promise<FileFacts> {
  const found = await stat(path)
  return { size: found.size, isDirectory: found.isDirectory(), lastModified: found.mtimeMs }
}

export async function write(path: string, content: Content | Bytes, mode?: number) {
  const data = typeof content === 'object' && 'content' in content ? content.content : content
  const bytes = typeof data === 'string' || ArrayBuffer.isView(data) ? data : new Uint8Array(data)
  await replaceFile(path, draft => writeFile(draft, bytes, { mode }))
}

export async function writeStream(path: string, stream: Readable | ReadableStream) {
  const source = readableFrom(stream)
  await replaceFile(path, async draft => {
    const writer = await writerTo(draft)
    await pipeline(source, writer)
  })
}

export const readText = (path: string, encoding: BufferEncoding = 'utf8') => unlessMissing(readFile(path, encoding))

export const readBytes = (path: string): Promise<Buffer | null> => unlessMissing(readFile(path))

export async function readStream(path: string) {
  if (!(await exists(path))) throw new Fault(`FileNotFound: ${path}`)
  return createReadStream(path)
}

/** Null, or the given answer, where nothing stands at the path; other failures pass. */
export const unlessMissing = <Answer, Missing = null>(answer: Promise<Answer>, missing = null as Missing) =>
  answer.catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return missing
    throw error
  })
