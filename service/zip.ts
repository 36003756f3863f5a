/** Zip archives: reading one entry, unpacking all, packing a folder. */
import { isUtf8 } from 'node:buffer'
import { readdir, stat } from 'node:fs/promises'
import { isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { type Entry, getFileNameLowLevel, openPromise } from 'yauzl'
import { ZipFile } from 'yazl'
import { Fault } from '../contract/fault'
import { makeFolder, replaceFile } from './replace'
import { writerTo } from './stream'

type UnzipProcess = (event: 'start' | 'end', entry: Entry) => void

interface ZipCandidate {
  name: string
  /** Below the packed folder, with "/" on every system. */
  path: string
  fullPath: string
  isDir: boolean
}

export interface ZipOption {
  filter?: ((candidate: ZipCandidate) => boolean | Promise<boolean>) | null
  /** May add entries of its own before the archive is closed. */
  end?: ((archive: ZipFile) => void | Promise<void>) | null
}

export async function getZipFileContent(path: string, name: string) {
  for await (const { entry, read } of entriesOf(path)) if (entry.fileName === name) return text(await read())
  throw new Fault('FileNotFound')
}

export async function unzip(path: string, folder: string, option?: { process?: UnzipProcess | null }) {
  await makeFolder(folder)
  for await (const { entry, read } of entriesOf(path)) {
    const target = resolve(folder, entry.fileName)
    if (!isInside(target, resolve(folder))) continue
    option?.process?.('start', entry)
    if (entry.fileName.endsWith('/')) {
      await makeFolder(target)
      continue
    }
    await replaceFile(target, async draft => {
      const writer = await writerTo(draft)
      await pipeline(await read(), writer)
    })
    option?.process?.('end', entry)
  }
}

export async function zip(path: string, folder: string, option: ZipOption = {}) {
  const files = await filesToPack(folder, option.filter)
  const archive = new ZipFile()
  const output = archive.outputStream as Readable
  const stop = (error: Error) => void output.destroy(error)
  const fill = async () => {
    for (const file of files) {
      // A former archive at this place does not go into the new one.
      if (resolve(file.fullPath) !== resolve(path)) archive.addFile(file.fullPath, file.path, { compressionLevel: 9 })
    }
    await option.end?.(archive)
    archive.end()
  }
  await replaceFile(path, async draft => {
    const written = pipeline(output, await writerTo(draft))
    archive.on('error', stop)
    fill().catch(stop)
    await written
  })
}

/** The entries in the order of the archive's directory. */
async function* entriesOf(path: string) {
  // With names decoded by the library, one that leads out of the folder would end the whole reading.
  const archive = await openPromise(path, { decodeStrings: false })
  for await (const entry of archive.eachEntry()) {
    entry.fileName = nameOf(entry)
    yield { entry, read: () => archive.openReadStreamPromise(entry) }
  }
}

const utf8Flag = 0x800
const unicodePathField = 0x7075

/** Many programs pack Chinese names without a word about their character set. */
function nameOf({ generalPurposeBitFlag: flags, fileNameRaw: bytes, extraFields }: Entry) {
  const marked = flags & utf8Flag || extraFields.some(field => field.id === unicodePathField)
  if (marked) return getFileNameLowLevel(flags, bytes, extraFields, false)
  return new TextDecoder(isUtf8(bytes) ? 'utf-8' : 'gb18030').decode(bytes).replaceAll('\\', '/')
}

function isInside(path: string, folder: string) {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

async function filesToPack(folder: string, filter: ZipOption['filter'], inside = ''): Promise<ZipCandidate[]> {
  const files: ZipCandidate[] = []
  for (const name of await readdir(folder)) {
    const fullPath = join(folder, name)
    const path = join(inside, name).replaceAll('\\', '/')
    const isDir = (await stat(fullPath)).isDirectory()
    const candidate = { name, path, fullPath, isDir }
    if (filter && !(await filter(candidate))) continue
    if (isDir) files.push(...(await filesToPack(fullPath, filter, path)))
    else files.push(candidate)
  }
  return files
}
