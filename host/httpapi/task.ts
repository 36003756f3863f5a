/** A call of a model function as a task: the row that the main window's task runners read, and how it ended. */
import { listOf, recordOf } from '../../contract/data'
import { generateServerKey, type ServerRecord } from '../../contract/record'
import { db } from '../db'
import { modelFunctions, type ModelFunction } from '../server/functions'
import { findWorkflow } from '../server/workflows'
import { Refusal, type Fields } from './reply'
import { insertTask, parseColumn } from './row'
import { recordFolder } from './servers'

type Callable = Pick<ModelFunction, 'biz' | 'titleFrom' | 'title'>

const callables: Record<string, Callable> = {
  ...modelFunctions,
  comfyui: { biz: 'GeneralComfyUI', titleFrom: null, title: 'ComfyUI 工作流任务' },
}

/** How tasks name their server. */
const chosenServer = ({ name, title, version }: ServerRecord) => ({
  serverName: name,
  serverTitle: title || name,
  serverVersion: version,
})

/** Writes the task and answers its kind and id; the main window's queue runs it. */
export async function submitCall(record: ServerRecord, functionName: string, param: Fields) {
  if (functionName === 'comfyui') [functionName, param] = await routeWorkflow(record, param)
  // Some models read what is meant for them in `param`, others beside it.
  if (functionName === 'general') param = { ...recordOf(param.param), ...param }
  if (!Object.hasOwn(callables, functionName)) throw new Refusal(`Unknown function: ${functionName}`)
  const { biz, titleFrom, title } = callables[functionName]
  const taskId = insertTask({
    biz,
    title: (titleFrom && String(param[titleFrom] ?? '').slice(0, 20)) || title,
    ...chosenServer(record),
    param: ['videoGen', 'asr', 'comfyui'].includes(functionName) ? recordOf(param.param) : {},
    modelConfig: buildTaskModelConfig(functionName, record, param),
  })
  return { biz, taskId }
}

/** A workflow that declares itself for a platform function runs as that function, with its inputs. */
async function routeWorkflow(record: ServerRecord, param: Fields): Promise<[string, Fields]> {
  const { biz = '' } = (await findWorkflow(await recordFolder(record), param.comfyuiName)) ?? {}
  if (biz === 'general' || !Object.hasOwn(modelFunctions, biz)) return ['comfyui', param]
  const inputs = { ...recordOf(param.param), comfyuiName: param.comfyuiName ?? '' }
  return [biz, { ...inputs, param: inputs }]
}

function buildTaskModelConfig(functionName: string, record: ServerRecord, param: Fields): Fields {
  const serverKey = generateServerKey(record)
  const values = recordOf(param.param)
  const { text = '', prompt = '', audio = '', image = '' } = param
  const form = (type: string) => ({ ...chosenServer(record), type, serverKey, param: values })
  switch (functionName) {
    case 'soundTts':
      return { type: 'SoundTts', ttsServerKey: serverKey, ttsParam: values, text }
    case 'soundClone': {
      const { promptAudio = '', promptText = '' } = param
      const prompts = { promptUrl: promptAudio, promptText }
      return { type: 'SoundClone', cloneServerKey: serverKey, cloneParam: values, text, ...prompts }
    }
    case 'videoGen':
      return { soundType: 'soundCustom', soundCustomFile: audio, videoTemplateUrl: param.video ?? '' }
    case 'asr':
      return { audio }
    case 'textToImage':
      return { prompt, textToImage: form('TextToImage') }
    case 'imageToImage':
      return { image, prompt, imageToImage: form('ImageToImage') }
    case 'textToVideo':
      return { prompt, textToVideo: form('TextToVideo') }
    case 'imageToVideo':
      return { images: param.images ?? [], prompt, imageToVideo: form('ImageToVideo') }
    case 'comfyui': {
      const { comfyuiName = '', param: nested, ...others } = param
      return { type: 'GeneralComfyUI', serverKey, param: { comfyuiName, ...others, ...recordOf(nested) } }
    }
    default: {
      const { generalName, ...others } = param
      const funcName = generalName || 'general'
      const definition = listOf(record.config?.general).find(entry => entry?.name === funcName)
      return { type: 'GeneralModel', serverKey, funcName, param: others, resultDef: definition?.result ?? [] }
    }
  }
}

/** How the task ended, or null while it has not. */
export async function taskEnd(taskId: string): Promise<Fields | null> {
  const row = db.first('SELECT * FROM data_task WHERE id = ?', [taskId])
  if (!row) return { status: 'error', error: 'Task not found' }
  if (row.status === 'fail') return { status: 'error', error: row.statusMsg || 'Task failed' }
  if (row.status === 'pause') {
    const { step = null, ...job } = parseColumn(row.jobResult)
    const answer = { status: 'pause', taskId: String(row.id), step, statusMsg: row.statusMsg || 'Task paused' }
    // What was said, for a client that chooses from it.
    const { records } = recordOf(job[step])
    return records ? { ...answer, data: { records } } : answer
  }
  const data = parseColumn(row.result)
  // The runner sets the status before it writes the result.
  if (row.status !== 'success' || !Object.keys(data).length) return null
  const run = { type: 'success', start: row.startTime ?? 0, end: row.endTime ?? 0, data }
  return { status: 'success', result: { code: 0, msg: 'ok', data: run } }
}
