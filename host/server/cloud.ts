/** Models in the maker's cloud: a task is checked, paid for once, followed, and its result fetched. */
import { recordOf, textOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { AppConfig } from '../../contract/config'
import type { ServerFunctionData } from '../../contract/record'
import { EncodeUtil } from '../../service/encode'
import { mainTranslate } from '../lang'
import { storage } from '../storage'
import { CloudApiClient } from '../user'
import { CloudUploader } from './cloud-upload'
import { exclusiveMethods, promisedResult, type ModelCall } from './exclusive'
import { formOf, modelFunctions, type ModelFunction } from './functions'
import type { ServerLink, ServerOperations } from './module'
import { fetchFile, sleep } from './request'
import { uploadFiles } from './upload'

const queryPause = 5000
const audioExtensions = ['wav', 'mp3', 'flac', 'ogg', 'aac', 'm4a', 'wma']

/** What to run, in the cloud's own words. */
function cloudModelConfig(name: ModelCall['name'], data: ServerFunctionData): Record<string, any> {
  const { param, funcName, config, ...given } = data
  if (name === 'general') {
    const model = funcName || param?.generalName || param?.comfyuiName
    if (!model) throw new Fault(mainTranslate('error.generalModelTargetMissing'))
    return { model, param, ...config }
  }
  const inputs = Object.fromEntries(modelFunctions[name].inputs.map(input => [input, given[input]]))
  switch (name) {
    case 'soundTts':
      return { type: 'tts', seed: 1, speed: 1, ...inputs, speaker: param?.speaker }
    case 'soundClone':
      return { type: name, seed: 1, speed: 1, ...inputs }
    case 'videoGen':
    case 'asr':
      return { type: name, ...inputs }
    case 'imageToVideo':
      return { type: name, ...inputs, images: inputs.images ?? [], param }
    default:
      return { type: name, ...inputs, param }
  }
}

interface Bought {
  taskId: string
  /** Milliseconds since the epoch. */
  time: number
  /** In vain: the next try buys anew. */
  failed?: boolean
}

/** A task is asked for again after a restart or a failure on our side. Longer than this nobody comes back for it. */
const keptTime = 30 * 86_400_000

/** The tasks that were paid for, by what they are to do. They outlast a crash. */
const bought = {
  all: (): Record<string, Bought> => storage.get('cloud', 'tasks', {}),
  /** `told` is what the caller's task has noted. It may have failed since, or belong to another text of that task. */
  find(key: string, told: string): string {
    const known = bought.all()
    if (known[key] && !known[key].failed) return known[key].taskId
    return Object.values(known).some(({ taskId }) => taskId === told) ? '' : told
  },
  keep(key: string, taskId: string, failed = false) {
    const recent = Object.entries(bought.all()).filter(([, { time }]) => Date.now() - time < keptTime)
    storage.set('cloud', 'tasks', { ...Object.fromEntries(recent), [key]: { taskId, time: Date.now(), failed } })
  },
}

export function createCloud(link: ServerLink): ServerOperations {
  const post = (api: string, body: object, retry = 0) =>
    CloudApiClient.post(api, body, { throwException: false, retry })

  let ending = new AbortController()
  const stopIfCancelled = () => ending.signal.throwIfAborted()

  async function run({ name, data, taskIdResultKey }: ModelCall) {
    ending = new AbortController()
    const modelConfig = cloudModelConfig(name, data)
    const { name: model, version } = link.ServerInfo
    const key = EncodeUtil.md5(JSON.stringify([data.id, model, version, modelConfig]))
    const known = bought.find(key, textOf(data.result?.[taskIdResultKey]))
    const taskId = known || (await buy({ id: data.id, model, version, modelConfig }, { name, data }))
    bought.keep(key, taskId)
    link.send('taskResult', { id: data.id, result: { [taskIdResultKey]: taskId } })
    const result = await follow(taskId, data.id, () => bought.keep(key, taskId, true))
    if (textOf(result.url)) result.url = await EncodeUtil.fileXzipDecode(await fetchFile(result.url, ending.signal))
    return name === 'general' ? result : promisedResult(name, result)
  }

  /** Answers the id of the cloud's task. */
  async function buy(
    task: { modelConfig: Record<string, any>; [more: string]: any },
    { name, data }: Pick<ModelCall, 'name' | 'data'>,
  ) {
    const body = { ...task, modelConfig: { ...task.modelConfig, xzip: true } as Record<string, any> }
    const check = await post('velmora/task/check', body)
    if (check.code) throw new Fault(check.msg)
    const { uploadType } = recordOf(check.data)
    if (uploadType) {
      const form = formOf(link.ServerInfo.config, name, data)
      const { files }: ModelFunction = modelFunctions[name]
      const audios = files.filter(input => /audio/i.test(input))
      body.modelConfig = await uploadFiles(name, body.modelConfig, form, async (path, input) => {
        const allowExtensions = audios.includes(input) ? audioExtensions : []
        return (await CloudUploader.upload(uploadType, path, { allowExtensions })).url
      })
    }
    stopIfCancelled()
    const submitted = await post('velmora/task/submit', body)
    if (submitted.code) throw new Fault(submitted.msg)
    return textOf(submitted.data?.taskId)
  }

  /** Asks until the cloud has ended the task, however long the net is away. `failed` hears that it was in vain. */
  async function follow(taskId: string, id: string, failed: () => void) {
    let known = ''
    while (true) {
      await sleep(queryPause)
      stopIfCancelled()
      const { code, msg, data } = await post('velmora/task/query', { taskId }, 3)
      if (code === 10000) continue
      if (code) {
        // Whoever has only been signed out finds the task again.
        if (code !== 1001) failed()
        throw new Fault(msg)
      }
      const { status, result } = recordOf(data)
      if (status !== known) {
        known = textOf(status)
        if (known === 'process') link.send('taskRunning', { id })
        link.send('taskStatus', { id, status })
      }
      if (status === 'success') return { ...recordOf(result) }
      if (status === 'fail' || status === 'error') {
        failed()
        throw new Fault(textOf(result?.msg) || status)
      }
    }
  }

  return {
    url: AppConfig.serverUrl,
    start() {
      for (const event of ['starting', 'success'] as const) link.send(event, null)
    },
    ping: () => true,
    stop() {
      for (const event of ['stopping', 'stopped'] as const) link.send(event, null)
    },
    /** The cloud goes on, and whoever tries the task again gets what it has made; others need not wait for it. */
    cancel: () => ending.abort(new Fault('Task cancelled')),
    config() {
      const { functions } = recordOf(link.ServerInfo.config.cloudConfig ?? link.ServerInfo.config)
      return { code: 0, msg: 'ok', data: { httpUrl: null, content: '', functions: recordOf(functions) } }
    },
    ...exclusiveMethods(run),
  }
}
