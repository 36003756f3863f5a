/**
 * The .xzip files in which the maker's cloud delivers results: the header's length (4 bytes, little-endian), the header
 * as Base64 of JSON, then the file's bytes, each XOR-ed with a byte of the header's key in turn.
 */
import { createReadStream } from 'node:fs'
import { open, stat } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { Fault } from '../contract/fault'
import { ext } from './file/name'
import type { Log } from './log'
import { replaceFile } from './replace'
import { writerTo } from './stream'
import { StrUtil } from './text'

interface Header {
  version: 1
  /** The file's extension. */
  format: string
  size: number
  key: string
}

const ending = '.xzip'

/** Writes the packed file beside the source and answers its path. */
export async function fileXzipEncode(path: string) {
  const { size } = await found(path)
  const format = ext(path)
  const packed = (format ? path.slice(0, -format.length - 1) : path) + ending
  const header: Header = { version: 1, format, size, key: StrUtil.randomString(16) }
  const text = Buffer.from(Buffer.from(JSON.stringify(header)).toString('base64'))
  const length = Buffer.alloc(4)
  length.writeUInt32LE(text.length)
  await replaceFile(packed, async draft => {
    const writer = await writerTo(draft)
    await pipeline(
      createReadStream(path),
      async function* (chunks: AsyncIterable<Buffer>) {
        yield Buffer.concat([length, text])
        yield* masked(chunks, header.key)
      },
      writer,
    )
  })
  return packed
}

/** Writes the unpacked file beside the packed one and answers its path; other files are answered as they are. */
export async function fileXzipDecode(path: string, log: Pick<Log, 'error'> = console) {
  const { size } = await found(path)
  if (!path.endsWith(ending)) return path
  const { header, start } = await readHeader(path, size)
  const unpacked = path.slice(0, -ending.length) + (header.format ? `.${header.format}` : '')
  await replaceFile(unpacked, async draft => {
    const writer = await writerTo(draft)
    await pipeline(
      createReadStream(path, { start }),
      (chunks: AsyncIterable<Buffer>) => masked(chunks, header.key),
      writer,
    )
  })
  if (header.size !== size - start) {
    log.error('Xzip.SizeMismatch', { path, expected: header.size, received: size - start })
  }
  return unpacked
}

const found = (path: string) =>
  stat(path).catch(() => {
    throw new Fault(`Input file not found: ${path}`)
  })

async function readHeader(path: string, size: number) {
  const file = await open(path)
  try {
    if (size < 4) throw new Fault('Invalid xzip file: insufficient data for metadata length')
    const length = (await file.read(Buffer.alloc(4), 0, 4, 0)).buffer.readUInt32LE()
    const start = 4 + length
    if (start > size) throw new Fault('Invalid xzip file: incomplete metadata')
    const text = (await file.read(Buffer.alloc(length), 0, length, 4)).buffer.toString()
    return { header: parseHeader(text), start }
  } finally {
    await file.close()
  }
}

function parseHeader(text: string) {
  try {
    const header: Header = JSON.parse(Buffer.from(text, 'base64').toString())
    // The format becomes part of a path.
    if (header.key && typeof header.key === 'string' && /^[^/\\\x00-\x1f]*$/.test(header.format)) return header
  } catch {
    // It is no JSON: told below.
  }
  throw new Fault('Invalid xzip file: corrupted metadata')
}

async function* masked(chunks: AsyncIterable<Buffer>, key: string) {
  const mask = Buffer.from(key)
  let position = 0
  for await (const chunk of chunks) {
    for (let i = 0; i < chunk.length; i++) chunk[i] ^= mask[position++ % mask.length]
    yield chunk
  }
}
