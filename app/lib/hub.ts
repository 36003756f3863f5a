/** Result files: kept in the file hub, and removed from it with the last record that names them. */
import { isRecord } from '../../contract/data'
import { Fault, faultText } from '../../contract/fault'
import type { ParamDefinition } from '../../contract/record'
import { translate } from '../lang'
import { taskErrorMessage } from './error'
import { isWebAddress } from './file'
import { sleep } from './wait'

/**
 * The folder that the hub uses when the user has chosen this one: one of its own within, so that his files and ours stay
 * apart, unless nothing else is in there. Throws the reason when nothing can be written there.
 */
export async function hubFolderIn(chosen: string) {
  const isOurs = chosen === (await $mapi.file.hubRootDefault())
  const holdsOthers = (await $mapi.file.list(chosen)).some(({ name, isDirectory }) => !isDirectory || name !== 'file')
  const folder = isOurs || !holdsOthers ? chosen : `${chosen.replace(/[/\\]$/, '')}/Velmora`
  await tryToWrite(folder)
  return folder
}

/** Leaves nothing behind, so a folder that is not there yet is not made. */
async function tryToWrite(path: string) {
  let place = path.replace(/[/\\][^/\\]*$/, '')
  for (const folder of [path, `${path}/file`]) if (await $mapi.file.exists(folder)) place = folder
  const file = `${place}/${await $mapi.file.tempName('tmp', 'trial')}`
  // A full disk takes an empty file.
  await $mapi.file.write(file, 'trial')
  await $mapi.file.deletes(file)
}

/** For a file that is still to be found when the user comes back to the task; the temp folder keeps it for a day only. */
export const keepFile = (file: string) => $mapi.file.hubSave(file, { cleanOld: true })

/**
 * Whether a file that a task has made is gone for good, perhaps with its whole day. Where the folder of the days is missing,
 * too, its drive may be away. Then nothing is made in its place, and the user reads why.
 */
export async function isGone(file: string) {
  if (await $mapi.file.exists(file)) return false
  if (await $mapi.file.exists(file.replace(/([/\\][^/\\]*){2}$/, ''))) return true
  throw new Fault(`FileNotFound: ${file}`)
}

/**
 * Answers the hub path of the file that a text names; a text that names none comes back as it is. So does an address of
 * the web that gives no file, unless one was promised there.
 */
export async function hubSaveOneFile<T>(value: T, isPromised = false): Promise<T | string> {
  if (typeof value !== 'string' || !value) return value
  if (await $mapi.file.isHubFile(value).catch(() => false)) return value
  if (isWebAddress(value)) return saveDownload(value, isPromised)
  if (await isFile(value)) return $mapi.file.hubSave(value)
  skip(value, 'FileNotFound')
  return value
}

/**
 * Keeps what a model has made. Where that fails, as on a full disk, the file's own path is answered: it can be saved
 * later, while making it again might be paid for again.
 */
export async function hubSaveMade(path: string) {
  try {
    return await $mapi.file.hubSave(path)
  } catch (error) {
    if (await isFile(path)) return path
    throw error
  }
}

/** How often a promised file is fetched, and the pause between two tries in milliseconds: it may have been paid for. */
const fetches = 4
const fetchPause = 2000

async function saveDownload(address: string, isPromised: boolean) {
  const temp = await $mapi.file.temp('bin', 'download')
  try {
    const failure = await download(address, temp, isPromised ? fetches : 1)
    // Whoever shows the file later knows by its extension what it is. Some sites add a size to it, as in ".jpg!small".
    const [ext] = /^\w*/.exec($mapi.file.ext(address))!
    if (failure === null) return await $mapi.file.hubSave(temp, { ext: ext || 'bin' })
    if (isPromised) throw new Fault(translate('error.resultNotFetched', { address, reason: taskErrorMessage(failure) }))
    skip(address, failure)
    return address
  } finally {
    await $mapi.file.deletes(temp)
  }
}

/** Answers why the file could not be fetched, or null. */
async function download(address: string, path: string, tries: number) {
  for (let tried = 1; ; tried++)
    try {
      await $mapi.file.download(address, path)
      return null
    } catch (error) {
      const failure = faultText(error)
      // A large file would take long to fill it once more.
      if (tried === tries || taskErrorMessage(failure) === translate('error.diskFull')) return failure
      await sleep(fetchPause)
    }
}

const skip = (file: string, error: string) => void $mapi.log.error('hubSaveOneFile.skip', { file, error })

/** A relative path would name whatever lies where the application was started. */
const isFile = async (path: string) =>
  /^([a-z]:)?[/\\]/i.test(path) && (await $mapi.file.exists(path)) && !(await $mapi.file.isDirectory(path))

/** Fields that hold words, never a file. */
const wordFields = ['text', 'records', 'msg', 'error', 'prompt', 'title', 'description', 'name']

type Save = (value: unknown) => Promise<unknown>

/** What is named several times is kept once. */
function saveEachOnce(saveOne: Save = value => hubSaveOneFile(value)): Save {
  const saved = new Map<unknown, Promise<unknown>>()
  return value => {
    if (!saved.has(value)) saved.set(value, saveOne(value))
    return saved.get(value)!
  }
}

/** A copy in which every text that names a file, at any depth, names its copy in the hub. */
async function hubSaveResultDeep(result: any, save = saveEachOnce()): Promise<any> {
  if (Array.isArray(result)) return Promise.all(result.map(one => hubSaveResultDeep(one, save)))
  if (!isRecord(result)) return save(result)
  return mapFields(result, (value, name) => (wordFields.includes(name) ? value : hubSaveResultDeep(value, save)))
}

/**
 * Saves the fields that the definitions call files; without definitions whatever looks like one. If one of the former
 * cannot be saved, `keepRest` is given the result with all others in the hub: their addresses may expire before a retry.
 */
export async function hubSaveResultFiles(
  result: any,
  definitions?: Partial<ParamDefinition>[] | null,
  keepRest?: (result: any) => Promise<unknown>,
): Promise<any> {
  if (!isRecord(result)) return result
  if (!definitions?.length) return hubSaveResultDeep(result)
  const files = definitions.filter(({ type }) => ['file', 'files'].includes(type as string)).map(({ name }) => name)
  const failures: unknown[] = []
  const save = saveEachOnce(value =>
    hubSaveOneFile(value, true).catch(error => {
      failures.push(error)
      return value
    }),
  )
  const saved = await mapFields(result, (value, name) => {
    if (!files.includes(name)) return value
    return Array.isArray(value) ? Promise.all(value.map(save)) : save(value)
  })
  if (!failures.length) return saved
  await keepRest?.(saved)
  throw failures[0]
}

async function mapFields(record: Record<string, any>, change: (value: any, name: string) => unknown) {
  const fields = Object.entries(record).map(async ([name, value]) => [name, await change(value, name)])
  return Object.fromEntries(await Promise.all(fields))
}

/** Those of the values that name a file in the hub. */
export async function onlyHubFiles(values: unknown[]): Promise<string[]> {
  const texts = values.filter(value => typeof value === 'string')
  const inHub = await Promise.all(texts.map(text => $mapi.file.isHubFile(text)))
  return texts.filter((_, index) => inHub[index])
}

/** Deletes files that a record no longer names, or never did. The user's own stay, and those that others name. */
export const removeUnusedFiles = (paths: unknown[]) =>
  $mapi.db.removeUnnamedFiles(paths.filter(path => typeof path === 'string'))
