/**
 * Several installations may keep their files in one folder, or name the same ones, as after a copy of a data folder. Each
 * lists in there what it has made or named, and none deletes what another has listed.
 */
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, realpathSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { exists, readText, unlessMissing, write } from './content'
import { appendText } from './line'

/** A data folder in another place or on another machine is a copy, whose original may still be in use. */
function installation(dataRoot: string) {
  const machineId = existsSync('/etc/machine-id') ? readFileSync('/etc/machine-id', 'utf8') : ''
  return createHash('sha256')
    .update(`${hostname()} ${machineId} ${realpathSync(dataRoot)}`)
    .digest('hex')
}

const listsIn = (root: string) => join(root, 'file', '.named')
const earlier = (list: string) => `${list}-earlier`
const lines = (paths: Iterable<string>) => Array.from(paths, path => `${basename(path)}\n`).join('')

/** In its own data folder an installation needs no list: whoever else comes there sees whose folder it is. */
const isOwn = (root: string, dataRoot: string) => join(root) === join(dataRoot, 'hub')
const isInDataFolder = (root: string) => ['logs', 'storage'].every(name => existsSync(join(dirname(root), name)))
const isForeign = (root: string, dataRoot: string) => !isOwn(root, dataRoot) && isInDataFolder(root)

export async function listFile(path: string, root: string, dataRoot: string) {
  if (!isOwn(root, dataRoot)) await appendText(join(listsIn(root), installation(dataRoot)), lines([path]))
}

/** Lists once what was named before we came to the folder, or before there were lists. */
export async function listEarlier(root: string, dataRoot: string, named: () => Iterable<string>) {
  const list = earlier(join(listsIn(root), installation(dataRoot)))
  // A folder without files of any hub may stand where a drive is away.
  const isHub = await exists(join(root, 'file'))
  if (!isOwn(root, dataRoot) && isHub && !(await exists(list))) await write(list, lines(named()))
}

async function listsOfOthers(root: string, dataRoot: string) {
  const own = installation(dataRoot)
  const names = await unlessMissing(readdir(listsIn(root)), [])
  return names.filter(name => !name.startsWith(own)).map(name => join(listsIn(root), name))
}

export const isShared = async (root: string, dataRoot: string) =>
  isForeign(root, dataRoot) || (await listsOfOthers(root, dataRoot)).length > 0

/**
 * Answers a test whether the hub is there where we had a file, which reads its lists once. While its drive is away there is
 * nothing, or another folder, which may hold files of its own by now.
 */
export function hubIsThere(dataRoot: string) {
  const listed = new Map<string, Promise<string>>()
  const read = async (root: string) => {
    const list = join(listsIn(root), installation(dataRoot))
    return (await Promise.all([list, earlier(list)].map(path => readText(path)))).join('')
  }
  return async (path: string) => {
    const root = join(path, '../../..')
    if (isOwn(root, dataRoot)) return exists(root)
    if (!listed.has(root)) listed.set(root, read(root))
    return (await listed.get(root)!).includes(basename(path))
  }
}

/** Answers a test whether others may need a file of the hub, which reads each list once. */
export function neededByOthers(dataRoot: string) {
  const listed = new Map<string, Promise<Set<string>>>()
  const read = async (root: string) => {
    const texts = (await listsOfOthers(root, dataRoot)).map(list => readFile(list, 'utf8'))
    return new Set((await Promise.all(texts)).flatMap(text => text.split('\n')))
  }
  return async (path: string) => {
    const root = join(path, '../../..')
    if (isForeign(root, dataRoot)) return true
    if (!listed.has(root)) listed.set(root, read(root))
    return (await listed.get(root)!).has(basename(path))
  }
}
