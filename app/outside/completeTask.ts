/** Fills up what an outside program has left out of a task. */
import { textOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { EnumServerStatus } from '../server/record'
import { useServerStore } from '../server/store'
import type { TaskRecord, TaskUpdates } from '../task/row'
import type { TaskKind } from '../task/runtime'
import { useTaskStore } from '../task/store'
import { allAppList, findTool } from '../tool/catalogue'
import type { Tool } from '../tool/defineTool'
import { complaintOf } from '../tool/params'
import { outsideSpeech } from '../voice/outside'

type Outside = Required<NonNullable<TaskKind['outside']>>

const modelOf = (type: string, functionName: string): Outside => ({
  model: ({ serverKey }) => ({ functionName, serverKey }),
  complete: (ask, param) => ({ type, param, ...ask }),
})

/** The fields of `modelConfig` that name a model for a part of the work. */
const models: Record<string, Outside> = {
  soundGenerate: outsideSpeech,
  soundAsr: modelOf('SoundAsr', 'asr'),
  textToImage: modelOf('TextToImage', 'textToImage'),
  imageToImage: modelOf('ImageToImage', 'imageToImage'),
  textToVideo: modelOf('TextToVideo', 'textToVideo'),
  imageToVideo: modelOf('ImageToVideo', 'imageToVideo'),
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
    ...node?.complete({ ...(tool && (await usualOf(tool, given))), ...given }),
  }
  if (tool?.params) checkParams(tool.params, modelConfig)
  // It may be a number that is to be said.
  for (const field of ['text', 'prompt']) if (field in modelConfig) modelConfig[field] = textOf(modelConfig[field])
  // A program that names the model server gives all that the model needs; there is nothing to complete.
  if (outside.complete && !serverName) modelConfig = await outside.complete(modelConfig, rowParam)
  // A voice may be named beside the text, as where speech is all of the task.
  if ('soundGenerate' in modelConfig)
    modelConfig.soundGenerate = { voiceId: modelConfig.voiceId, ...modelConfig.soundGenerate }

  // Models that do all the work read their parameters from the task's row.
  const param = outside.model ? {} : rowParam
  for (const [field, { complete, model }] of Object.entries(models)) {
    if (!(field in modelConfig)) continue
    const asked = await complete(modelConfig[field] ?? {}, param)
    modelConfig[field] = asked.serverName ? asked : { ...asked, ...(await findServer(model(asked))) }
  }
  if (serverName || !outside.model) return { modelConfig }
  const { serverName: name, serverTitle, serverVersion } = await findServer(outside.model(modelConfig))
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

/** Models of this machine go first, a vendor who may want to be paid last. */
const places: Record<string, number> = { remote: 1, api: 2 }

/** The one that the program has named, or the first that is ready. */
async function findServer({ functionName, serverKey: key }: ReturnType<Outside['model']>) {
  const servers = useServerStore()
  await servers.waitReady()
  const able = servers.records.filter(({ functions }) => functions.includes(functionName))
  const rank = ({ status, type }: (typeof able)[number]) =>
    (status === EnumServerStatus.RUNNING ? 0 : 10) + (places[type] ?? 0)
  const found = key ? await servers.find(textOf(key)) : able.sort((one, other) => rank(one) - rank(other))[0]
  if (!found) {
    const all = able.map(({ key }) => key).join(', ')
    const missing = `${translate('empty.noModel')}: ${functionName}`
    throw new Fault(key && all ? translate('error.notNamed', { name: textOf(key), all }) : missing)
  }
  const { key: serverKey, name: serverName, title: serverTitle, version: serverVersion } = found
  return { serverKey, serverName, serverTitle, serverVersion }
}
