/** Fills up what an outside program has left out of a task. */
import { textOf } from '../contract/data'
import { Fault } from '../contract/fault'
import { mediaFormatOptions } from '../pages/Apps/MediaFormatConvert/format'
import { VideoTemplateService } from './avatar/template'
import { translate } from './lang'
import { useServerStore } from './server/store'
import type { TaskRecord, TaskUpdates } from './task/row'
import { findTool } from './tool/catalogue'
import { complaintOf } from './tool/params'
import { functionCallRegistry } from './workflow/functions'

/** The function of the model that does the work of such a task. */
const ownFunctions: Record<string, string> = {
  SoundGenerate: 'soundTts',
  SoundAsr: 'asr',
  VideoGen: 'videoGen',
  VideoGenFlow: 'videoGen',
}

/** The function of the model that a field of `modelConfig` names. */
const functions: Record<string, string> = {
  soundGenerate: 'soundTts',
  soundAsr: 'asr',
  textToImage: 'textToImage',
  imageToImage: 'imageToImage',
  textToVideo: 'textToVideo',
  imageToVideo: 'imageToVideo',
}

/** Settings get what they have in the tool's form; the first model that can do the work does it. */
export async function completeTask({
  biz,
  modelConfig: given,
  serverName,
  param: rowParam,
}: TaskRecord): Promise<TaskUpdates> {
  // Not every format can hold what the usual one holds.
  const codecs = biz === 'MediaFormatConvert' && mediaFormatOptions.find(({ format }) => format === given.targetFormat)
  const usual = functionCallRegistry
    .find(({ name }) => name === biz)
    ?.complete({ ...codecs, ...startsOf(biz), ...given })
  const modelConfig: Record<string, any> = { ...given, ...usual }
  checkParams(biz, modelConfig)
  // It may be a number that is to be said.
  for (const field of ['text', 'prompt']) if (field in modelConfig) modelConfig[field] = textOf(modelConfig[field])
  if (biz === 'SoundGenerate') {
    modelConfig.type ??= 'SoundTts'
    Object.assign(modelConfig, { ...speech(modelConfig.type, rowParam), ...modelConfig })
  }
  if (biz === 'VideoGenFlow') modelConfig.soundGenerate ??= {}
  if (['VideoGen', 'VideoGenFlow'].includes(biz))
    modelConfig.videoTemplateUrl ||= (await VideoTemplateService.list())[0]?.video

  // Models that make the last thing of a task read their parameters from its row.
  const param = Object.hasOwn(ownFunctions, biz) ? {} : rowParam
  for (const [field, functionName] of Object.entries(functions)) {
    if (!(field in modelConfig)) continue
    const { type, serverName, serverKey, ttsServerKey, cloneServerKey } = modelConfig[field] ?? {}
    const key = serverKey ?? ttsServerKey ?? cloneServerKey
    const server = serverName ? {} : await findServer(type === 'SoundClone' ? 'soundClone' : functionName, key)
    const model =
      field === 'soundGenerate' ? speech(type, param) : { type: field[0].toUpperCase() + field.slice(1), param }
    modelConfig[field] = { ...model, ...server, ...modelConfig[field] }
  }
  if (serverName || !Object.hasOwn(ownFunctions, biz)) return { modelConfig }
  const { type, ttsServerKey, cloneServerKey } = modelConfig
  const [functionName, key] = type === 'SoundClone' ? ['soundClone', cloneServerKey] : [ownFunctions[biz], ttsServerKey]
  const { serverName: name, serverTitle, serverVersion } = await findServer(functionName, key)
  return { modelConfig, serverName: name, serverTitle, serverVersion }
}

/** Each of the two ways to speak has a field of its own for the model's parameters. */
const speech = (type = 'SoundTts', param: object) => ({
  type,
  [type === 'SoundClone' ? 'cloneParam' : 'ttsParam']: param,
})

const paramsOf = (biz: string) => findTool(biz)?.params ?? {}

function startsOf(biz: string) {
  return Object.fromEntries(Object.entries(paramsOf(biz)).map(([name, { start }]) => [name, start]))
}

/** A number may come as a text. */
function checkParams(biz: string, modelConfig: Record<string, any>) {
  const params = paramsOf(biz)
  for (const [name, { start }] of Object.entries(params)) {
    const given = modelConfig[name]
    if (typeof start === 'number' && typeof given === 'string' && given.trim()) modelConfig[name] = Number(given)
  }
  const complaint = complaintOf(params, modelConfig)
  if (complaint) throw new Fault(complaint)
}

/** The one that the program has named, or the first that has the function. */
async function findServer(functionName: string, key?: unknown) {
  const servers = useServerStore()
  await servers.waitReady()
  const found = key
    ? servers.getByKey(textOf(key))
    : servers.records.find(({ functions }) => functions.includes(functionName))
  if (!found) throw new Fault(`${translate('empty.noModel')}: ${functionName}`)
  const { key: serverKey, name: serverName, title: serverTitle, version: serverVersion } = found
  return { serverKey, serverName, serverTitle, serverVersion }
}
