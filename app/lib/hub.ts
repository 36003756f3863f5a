/** Result files: kept in the file hub, and removed from it with the last record that names them. */
import { faultText } from '../../contract/fault'
import type { ParamDefinition } from '../../contract/record'
import { isWebAddress } from './file'
import { isRecord } from '../../contract/data'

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

/** Answers the hub path of the file that a text names; a text that names none comes back as it is. */
export async function hubSaveOneFile<T>(value: T): Promise<T | string> {
  if (typeof value !== 'string' || !value) return value
  if (await $mapi.file.isHubFile(value).catch(() => false)) return value
  if (isWebAddress(value)) return saveDownload(value)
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

async function saveDownload(address: string) {
  const temp = await $mapi.file.temp('bin', 'download')
  try {
    const failure = await $mapi.file.download(address, temp).then(
      () => null,
      (error: unknown) => faultText(error),
    )
    // Whoever shows the file later knows by its extension what it is. Some sites add a size to it, as in ".jpg!small".
    const [ext] = /^\w*/.exec($mapi.file.ext(address))!
    if (failure === null) return await $mapi.file.hubSave(temp, { ext: ext || 'bin' })
    skip(address, failure)
    return address
  } finally {
    await $mapi.file.deletes(temp)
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
function saveEachOnce(): Save {
  const saved = new Map<unknown, Promise<unknown>>()
  return value => {
    if (!saved.has(value)) saved.set(value, hubSaveOneFile(value))
    return saved.get(value)!
  }
}

/** A copy in which every text that names a file, at any depth, names its copy in the hub. */
async function hubSaveResultDeep(result: any, save = saveEachOnce()): Promise<any> {
  if (Array.isArray(result)) return Promise.all(result.map(one => hubSaveResultDeep(one, save)))
  if (!isRecord(result)) return save(result)
  return mapFields(result, (value, name) => (wordFields.includes(name) ? value : hubSaveResultDeep(value, save)))
}

/** Saves the fields that the definitions call files; without definitions whatever looks like one. */
export async function hubSaveResultFiles(result: any, definitions?: Partial<ParamDefinition>[] | null): Promise<any> {
  if (!isRecord(result)) return result
  if (!definitions?.length) return hubSaveResultDeep(result)
  const files = definitions.filter(({ type }) => ['file', 'files'].includes(type as string)).map(({ name }) => name)
  const save = saveEachOnce()
  return mapFields(result, (value, name) => {
    if (!files.includes(name)) return value
    return Array.isArray(value) ? Promise.all(value.map(save)) : save(value)
  })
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
