/** Streams of web pages and of Node.js, brought to one form. */
import { once } from 'node:events'
import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { Fault } from '../contract/fault'

/** Whatever hands out chunks of bytes through a reader, as a page's streams do. */
interface ByteReaderSource {
  getReader(): { read(): Promise<{ done: boolean; value?: Uint8Array }>; cancel?(reason?: unknown): Promise<void> }
}

export function readableFrom(stream: Readable | ReadableStream | ByteReaderSource): Readable {
  if (stream instanceof Readable) return stream
  if (typeof (stream as ByteReaderSource | null)?.getReader !== 'function') throw new Fault('Unsupported stream type')
  return Readable.from(chunks(stream as ByteReaderSource), { objectMode: false })
}

async function* chunks(stream: ByteReaderSource) {
  const reader = stream.getReader()
  let done = false
  try {
    while (true) {
      const next = await reader.read()
      done = next.done
      if (done) return
      yield next.value
    }
  } finally {
    // Whoever stops early, on a full disk for example, also stops the sender.
    if (!done) await reader.cancel?.()
  }
}

/** Answers when the file is there: one that is created late would outlive whoever cleans up after a failure. */
export async function writerTo(path: string) {
  const writer = createWriteStream(path)
  await once(writer, 'open')
  return writer
}
