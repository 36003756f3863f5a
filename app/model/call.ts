/** One call of a model function for a runner: finds the server, keeps what it made for a day, checks the answer. */
import { numberOf, recordsOf, textOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { namedServerKey, type ServerFunctionResult } from '../../contract/record'
import { translate, type TextKey } from '../lang'
import { applySoundGenerateReplaceContent } from '../lib/dataConfig'
import type { AnyServerRecord } from '../server/record'
import { useServerStore } from '../server/store'
import type { TaskId } from '../task/queue'
import type { AsrRecord, ModelFormValue, SoundGenerateFormValue } from './value'

export interface CallOption {
  /** False asks the server even when it has answered the same before. The caller keeps the file then. */
  cache?: boolean
  /** The field of the task's `result` in which a cloud server notes the call, so that it is not paid for again. */
  taskIdResultKey?: string
  /** The text that a spoken one is a part of. */
  whole?: string
}

/** "retry": the server is busy and did nothing. Times are the server's own, in milliseconds, or 0. */
interface CallOutcome {
  type: 'success' | 'retry'
  start: number
  end: number
}
type FileCallResult = CallOutcome & { url: string }
type AsrCallResult = CallOutcome & { records: AsrRecord[] }

const noTimes = { start: 0, end: 0 }

/** The data of an answer, or null when the server was busy. Failures throw the server's own text. */
export function answerData(answer: ServerFunctionResult, failure: string) {
  if (answer.code) throw new Fault(answer.msg || failure)
  const { type, data } = answer.data ?? {}
  if (type === 'retry') return null
  if (type !== 'success') throw new Fault(`unknown res.data.type : ${type}`)
  return data ?? {}
}

type ServerOfCall = Pick<ModelFormValue, 'serverName' | 'serverVersion'>

const findServer = (server: ServerOfCall) => useServerStore().find(namedServerKey(server))

/** What the same call is known by later. With other settings, or defaults of them, a server may answer otherwise. */
function cacheKey(server: AnyServerRecord | undefined, inputs: object) {
  const { setting = {}, settings = [] } = server ?? {}
  return Object.keys(setting).length || settings.length ? { ...inputs, setting, settings } : inputs
}

/** Answers the file that a call makes, or a copy of what it has made before. */
async function makeFile(
  server: ServerOfCall,
  inputs: object,
  { cache = true }: CallOption,
  { failure, empty }: { failure: string; empty: TextKey },
  call: () => Promise<ServerFunctionResult>,
): Promise<FileCallResult> {
  const key = cacheKey(await findServer(server), inputs)
  const made = cache && (await $mapi.file.cacheGetPath(key))
  if (made) return { type: 'success', ...noTimes, url: made }
  const data = answerData(await call(), failure)
  if (!data) return { type: 'retry', ...noTimes, url: '' }
  if (!data.url) throw new Fault(translate(empty))
  if (!cache) return { type: 'success', ...noTimes, url: data.url }
  /** The model may write its next file over this one. */
  const keep = async () => {
    const url = await $mapi.file.temp($mapi.file.ext(data.url))
    await $mapi.file.copy(data.url, url)
    await $mapi.file.cacheSet(key, url)
    return url
  }
  // If the page process has ended meanwhile, the next one keeps it: the model, asked again, may be paid again.
  return { type: 'success', ...noTimes, url: await keep().catch(keep) }
}

/** What a server has heard, in whole milliseconds. */
export const heardRecords = (records: unknown): AsrRecord[] =>
  recordsOf(records).map(record => {
    const [start, end] = [record.start, record.end].map(time => Math.max(0, Math.round(numberOf(time) ?? 0)))
    return { start, end: Math.max(start, end), text: textOf(record.text) }
  })

/** A call through the store, which counts it as the server's work. */
async function callServer(
  label: string,
  named: ServerOfCall,
  functionName: string,
  input: { id: string; result: Record<string, any>; param: Record<string, any> | undefined; [more: string]: any },
  option?: { taskIdResultKey?: string },
) {
  const servers = useServerStore()
  const server = await findServer(named)
  if (!server) throw new Fault(`${label} server not found: ${named.serverName}`)
  return servers.call(await servers.serverInfo(server), functionName, { ...input, param: input.param ?? {} }, option)
}

/** What a synthesis function takes, by the kind of voice. */
export function speechInput(form: Omit<SoundGenerateFormValue, 'serverName' | 'serverTitle' | 'serverVersion'>) {
  const { type, ttsParam, cloneParam, promptUrl, promptText } = form
  if (type === 'SoundTts') return { functionName: 'soundTts', param: ttsParam ?? {} }
  if (type === 'SoundClone')
    return { functionName: 'soundClone', param: cloneParam ?? {}, promptAudio: promptUrl, promptText }
  throw new Fault(`SoundGenerate.error - type error ${type}`)
}

/** When the files among the values were changed: a program may write each that it gives to the same path. */
const changeTimes = (values: unknown[]) =>
  Promise.all(
    values.map(async value => {
      if (typeof value !== 'string' || !value || !(await $mapi.file.exists(value))) return
      return (await $mapi.file.stat(value)).lastModified
    }),
  )

export async function soundGenerateCall(
  biz: string,
  bizId: TaskId,
  soundGenerate: SoundGenerateFormValue,
  result: Record<string, any>,
  text: string,
  option: CallOption = {},
) {
  const spoken = await applySoundGenerateReplaceContent(text, option.whole)
  const texts = { failure: 'SoundGenerate fail', empty: 'error.soundGenerateResultEmpty' } as const
  const { functionName, ...input } = speechInput(soundGenerate)
  const changed = await changeTimes([input.promptAudio, ...Object.values(input.param)])
  return makeFile(soundGenerate, { soundGenerate, text: spoken, changed }, option, texts, () => {
    const id = useServerStore().generateTaskId(biz, bizId)
    const { taskIdResultKey } = option
    const data = { id, result, ...input, text: spoken }
    return callServer('SoundGenerate', soundGenerate, functionName, data, { taskIdResultKey })
  })
}

export async function soundAsrCall(
  biz: string,
  bizId: TaskId,
  soundAsr: ModelFormValue,
  result: Record<string, any>,
  audio: string,
  { cache = true }: CallOption = {},
): Promise<AsrCallResult> {
  const servers = useServerStore()
  const serverKey = soundAsr.serverKey || namedServerKey(soundAsr)
  const server = await servers.find(serverKey)
  const changed = await changeTimes([audio, ...Object.values(soundAsr.param ?? {})])
  const key = cacheKey(server, { soundAsr, audio, changed })
  const known = cache && (await $mapi.file.cacheGet(key))
  if (known) return { type: 'success', ...noTimes, records: known }
  if (!server) throw new Fault(`SoundAsr server not found: ${serverKey}`)
  const id = servers.generateTaskId(biz, bizId)
  const input = { id, result, param: soundAsr.param, audio }
  const answer = await servers.call(await servers.serverInfo(server), 'asr', input)
  const data = answerData(answer, 'SoundAsr run fail')
  if (!data) return { type: 'retry', ...noTimes, records: [] }
  const records = heardRecords(data.records)
  if (!records.length) throw new Fault(translate('error.soundAsrResultEmpty'))
  await $mapi.file.cacheSet(key, records)
  return { type: 'success', start: answer.data!.start, end: answer.data!.end, records }
}

/** A call that makes an image or a video from a prompt, with or without images. */
function generationCall<Inputs extends { prompt: string }>(functionName: string, label: string, empty: TextKey) {
  return (
    biz: string,
    bizId: TaskId,
    form: ModelFormValue,
    result: Record<string, any>,
    inputs: Inputs,
    option: CallOption = {},
  ) =>
    makeFile(form, { [functionName]: form, ...inputs }, option, { failure: `${label} fail`, empty }, () => {
      const id = useServerStore().generateTaskId(biz, bizId)
      return callServer(label, form, functionName, { id, result, param: form.param, ...inputs })
    })
}

type Prompt = { prompt: string }

export const textToImageCall = generationCall<Prompt>('textToImage', 'TextToImage', 'error.textToImageResultEmpty')
export const imageToImageCall = generationCall<Prompt & { image: string }>(
  'imageToImage',
  'ImageToImage',
  'error.imageToImageResultEmpty',
)
export const textToVideoCall = generationCall<Prompt>('textToVideo', 'TextToVideo', 'error.textToVideoResultEmpty')
export const imageToVideoCall = generationCall<Prompt & { images: string[] }>(
  'imageToVideo',
  'ImageToVideo',
  'error.imageToVideoResultEmpty',
)
