/** A JSON document on disk: read once, then the copy in memory counts and every change replaces the whole file. */
import { existsSync, mkdirSync, readFileSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isRecord } from '../contract/data'
import { appEnv } from './env'
import { log } from './log'

/** Where a file of ours lies: a copy directly in the user-data folder wins over the one in the data root. */
export function locateFile(name: string) {
  const preferred = join(appEnv.userData, name)
  return existsSync(preferred) ? preferred : join(appEnv.dataRoot, name)
}

/** Replaces a file in one step, readable by its user alone. A crash or a full disk leaves the old one whole. */
export function writePrivateFile(file: string, text: string) {
  // A link stays a link.
  const target = existsSync(file) ? realpathSync(file) : file
  const draft = `${target}.tmp`
  mkdirSync(dirname(target), { recursive: true, mode: 0o700 })
  try {
    writeFileSync(draft, text, { mode: 0o600, flush: true })
    renameSync(draft, target)
  } catch (thrown) {
    rmSync(draft, { force: true })
    throw thrown
  }
}

export function openDocument(name: string) {
  let content: any
  /** The file whose content we could not use; it is set aside before anything replaces it. */
  let unread = ''

  function read() {
    if (content !== undefined) return content
    const file = locateFile(name)
    content = {}
    if (!existsSync(file)) return content
    try {
      // Some editors begin a file with a mark.
      content = JSON.parse(readFileSync(file, 'utf8').replace(/^\uFEFF/, '')) || {}
    } catch {
      unread = file
    }
    return content
  }

  function write(value: unknown) {
    content = value || {}
    const file = locateFile(name)
    if (file === unread) setAside(file)
    writePrivateFile(file, JSON.stringify(content, null, 4))
  }

  function setAside(file: string) {
    const kept = `${file}.broken-${Date.now()}`
    renameSync(file, kept)
    unread = ''
    log.error('Document.Broken', { file, kept })
  }

  /** The document by key; a list or a single value in its place has no keys and counts as unread. */
  function members(): Record<string, any> {
    if (isRecord(read())) return content
    unread = locateFile(name)
    return (content = {})
  }

  function set(key: string, value: unknown) {
    members()[key] = value
    write(content)
  }

  /** An absent member is stored with the fallback first; one that holds null is present. */
  function get(key: string, fallback: unknown = null) {
    if (!Object.hasOwn(members(), key)) set(key, fallback)
    return content[key]
  }

  return { read, write, members, get, set }
}
