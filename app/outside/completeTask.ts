/** Fills up what an outside program has left out of a task. */
import { textOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { speechValue } from '../model/value'
import { useServerStore } from '../server/store'
import type { TaskRecord, TaskUpdates } from '../task/row'
import type { TaskKind } from '../task/runtime'
import { useTaskStore } from '../task/store'
import { allAppList, findTool } from '../tool/catalogue'
import type { Tool } from '../tool/defineTool'
import { complaintOf } from '../tool/params'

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
  const { outside = {} } = (useTaskStore().get(biz) ?? {}) as Partial<TaskKind>
  const { node } = allAppList.find(({ name }) => name === biz) ?? {}
  const tool = findTool(biz)
  let modelConfig: Record<string, any> = {
    ...given,
    ...node?.complete({ ...(tool && usualOf(tool, given)), ...given }),
  }
  if (tool?.params) checkParams(tool.params, modelConfig)
  // It may be a number that is to be said.
  for (const field of ['text', 'prompt']) if (field in modelConfig) modelConfig[field] = textOf(modelConfig[field])
  if (outside.complete) modelConfig = await outside.complete(modelConfig, rowParam)

  // Models that do all the work read their parameters from the task's row.
  const param = outside.model ? {} : rowParam
  for (const [field, functionName] of Object.entries(functions)) {
    if (!(field in modelConfig)) continue
    const { type, serverName, serverKey, ttsServerKey, cloneServerKey } = modelConfig[field] ?? {}
    const key = serverKey ?? ttsServerKey ?? cloneServerKey
    const server = serverName ? {} : await findServer(type === 'SoundClone' ? 'soundClone' : functionName, key)
    const model =
      field === 'soundGenerate' ? speechValue(type, param) : { type: field[0].toUpperCase() + field.slice(1), param }
    modelConfig[field] = { ...model, ...server, ...modelConfig[field] }
  }
  if (serverName || !outside.model) return { modelConfig }
  const { functionName, serverKey } = outside.model(modelConfig)
  const { serverName: name, serverTitle, serverVersion } = await findServer(functionName, serverKey)
  return { modelConfig, serverName: name, serverTitle, serverVersion }
}

const usualOf = ({ params = {}, usual }: Tool, given: Record<string, any>) =>
  usual?.(given) ?? Object.fromEntries(Object.entries(params).map(([name, { start }]) => [name, start]))

/** A number may come as a text. */
function checkParams(params: NonNullable<Tool['params']>, modelConfig: Record<string, any>) {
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
