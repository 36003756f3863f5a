/** The model functions that servers can offer: what each takes, what it gives, and the task that it runs as. */
import { recordOf, recordsOf } from '../../contract/data'
import { readFields } from '../../contract/form-field'
import type { ServerFunctionData } from '../../contract/record'

export interface ModelFunction {
  /** Names of the inputs, in the order in which callers are told. */
  inputs: string[]
  /** Those inputs that are files. */
  files: string[]
  /** The key that a successful result holds; a general model names its own. */
  resultKey: 'url' | 'records' | null
  /** The task kind that runs the function. */
  biz: string
  /** The input that a task takes its title from, when it has one. */
  titleFrom: 'text' | 'prompt' | null
  /** The title of a task that finds none in its inputs. */
  title: string
}

export const modelFunctions = {
  soundTts: {
    inputs: ['text'],
    files: [],
    resultKey: 'url',
    biz: 'SoundGenerate',
    titleFrom: 'text',
    title: 'TTS任务',
  },
  soundClone: {
    inputs: ['text', 'promptAudio', 'promptText'],
    files: ['promptAudio'],
    resultKey: 'url',
    biz: 'SoundGenerate',
    titleFrom: 'text',
    title: '音色克隆任务',
  },
  videoGen: {
    inputs: ['video', 'audio'],
    files: ['video', 'audio'],
    resultKey: 'url',
    biz: 'VideoGen',
    titleFrom: null,
    title: 'AI数字人视频',
  },
  asr: {
    inputs: ['audio'],
    files: ['audio'],
    resultKey: 'records',
    biz: 'SoundAsr',
    titleFrom: null,
    title: 'ASR识别任务',
  },
  textToImage: {
    inputs: ['prompt'],
    files: [],
    resultKey: 'url',
    biz: 'TextToImage',
    titleFrom: 'prompt',
    title: '文生图任务',
  },
  imageToImage: {
    inputs: ['image', 'prompt'],
    files: ['image'],
    resultKey: 'url',
    biz: 'ImageToImage',
    titleFrom: 'prompt',
    title: '图生图任务',
  },
  textToVideo: {
    inputs: ['prompt'],
    files: [],
    resultKey: 'url',
    biz: 'TextToVideo',
    titleFrom: 'prompt',
    title: '文生视频任务',
  },
  imageToVideo: {
    inputs: ['images', 'prompt'],
    files: ['images'],
    resultKey: 'url',
    biz: 'ImageToVideo',
    titleFrom: 'prompt',
    title: '图生视频任务',
  },
  general: {
    inputs: ['funcName'],
    files: [],
    resultKey: null,
    biz: 'GeneralModel',
    titleFrom: 'prompt',
    title: '通用模型任务',
  },
} satisfies Record<string, ModelFunction>

export type ModelFunctionName = keyof typeof modelFunctions

/** What a configuration says of the form that a call's parameters come from. */
export const formOf = (config: Record<string, any>, name: ModelFunctionName, { funcName }: ServerFunctionData) =>
  name === 'general'
    ? recordsOf(config.general).find(model => model.name === funcName)?.param
    : recordOf(recordOf(config.functions)[name]).param

/** What the form begins with. Callers without one leave things out, and then get the same. */
export const defaultsOf = (form: unknown): Record<string, any> =>
  Object.fromEntries(
    readFields(form).flatMap(({ name, defaultValue }) => (defaultValue === undefined ? [] : [[name, defaultValue]])),
  )
