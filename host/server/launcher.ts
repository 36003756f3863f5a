/** What passes between the host and the programs of a model package: task files out, result markers back. */
import { writeFileSync } from 'node:fs'
import { recordOf } from '../../contract/data'
import { Fault, faultText } from '../../contract/fault'
import type { ServerFunctionData } from '../../contract/record'
import { mainTranslate } from '../lang'
import { log } from '../log'
import { file } from '../services'
import { modelFunctions, type ModelFunctionName } from './functions'
import type { CallOption, ServerModule } from './module'
import { requestPost, sleep } from './request'

/** One task, as a program reads it. */
interface LauncherTaskConfig {
  id: string
  mode?: unknown
  modelConfig: Record<string, any>
  setting?: Record<string, any>
}

const paramFirst: ModelFunctionName[] = ['soundTts', 'soundClone', 'videoGen']

/** What to run, with the inputs in the order that programs are promised. */
export function taskModelConfig(name: ModelFunctionName, data: ServerFunctionData): Record<string, any> {
  const { param } = data
  if (name === 'general') return { type: data.funcName || 'general', param }
  const inputs = Object.fromEntries(modelFunctions[name].inputs.map(input => [input, data[input]]))
  if (name === 'imageToVideo') inputs.images ??= []
  return paramFirst.includes(name) ? { type: name, param, ...inputs } : { type: name, ...inputs, param }
}

export async function launcherPrepareConfigJson(config: object): Promise<string> {
  const path = await file.temp('json')
  writeFileSync(path, JSON.stringify(config))
  return path
}

type Result = Record<string, any>

/** The Base64 text may go on in further lines: some programs begin a new one after 76 letters. */
const marker = /VelmoraRunResult\[([^[\]\n]*)\]\[([\w+/=\s-]*)\]/g
const openMarker = /^VelmoraRunResult\[[^[\]\n]*\]\[[\w+/=\s-]*$/
const payload = /^[\w+/=\s-]*$/

/** Where the marker begins whose end is still to come, or the end of the text. */
function wholeUntil(text: string) {
  const start = text.lastIndexOf('VelmoraRunResult[')
  const isOpen = start >= 0 && text.length - start < longestMarker && openMarker.test(text.slice(start))
  return isOpen ? start : text.length
}

function* markersIn(text: string) {
  for (const [, id, payload] of text.matchAll(marker))
    yield { id, values: () => JSON.parse(Buffer.from(payload, 'base64').toString()) as Result }
}

/** The task's result as far as the text tells it, or null. */
export function extractResultFromLogs(id: string, text: string): Result | null {
  const found = [...markersIn(text)].filter(marker => marker.id === id)
  return found.length ? Object.assign({}, ...found.map(marker => marker.values())) : null
}

/** A program may print without end and without a line break; a result is never this long. */
const longestLine = 64_000_000
const longestMarker = 16_000_000

/**
 * Takes a program's output as it comes and hands over whole lines, with the results of the task in them. The last line
 * may lack its end: `end` reads it.
 */
export function createOutputReader(
  id: () => string | undefined,
  heard: (lines: string, result: Result | null) => void,
) {
  let rest = ''
  /** Whether the rest is a marker whose end is still to come. */
  let isOpen = false

  function read(lines: string) {
    let result: Result | null = null
    for (const found of markersIn(lines)) {
      if (found.id !== id()) continue
      try {
        result = Object.assign(result ?? {}, found.values())
      } catch (thrown) {
        log.error('launcher.marker.error', { id: found.id, error: faultText(thrown) })
      }
    }
    heard(lines, result)
  }

  return {
    take(output: string) {
      rest += output
      // A large result may come line by line, and is looked at once.
      isOpen &&= rest.length < longestMarker && payload.test(output)
      if (isOpen) return
      if (output.includes('\n')) {
        const lines = rest.slice(0, rest.lastIndexOf('\n') + 1)
        const end = wholeUntil(lines)
        rest = rest.slice(end)
        isOpen = openMarker.test(rest)
        if (end) read(lines.slice(0, end))
      } else if (rest.length > longestLine) rest = rest.slice(-longestMarker)
    },
    end() {
      if (rest) read(rest)
      rest = ''
    },
  }
}

const memoryTexts = ['torch.cuda.OutOfMemoryError', 'CUDA error: out of memory', 'CUDA out of memory']

/** What a model's output says about why it failed, in the user's words. */
export function errorDetect(output: string): string | null {
  return memoryTexts.some(text => output.includes(text)) ? mainTranslate('error.runtimeVramOverflow') : null
}

/** The packages that run an HTTP server of their own: submits a task there and follows it to its end. */
export async function launcherSubmitAndQuery(
  module: ServerModule,
  body: { id: string; [more: string]: any },
  option: CallOption = {},
) {
  const submitted = await requestPost(`${module.url}submit`, body)
  if (submitted.code !== 0) throw new Fault(`submit ${submitted.msg}`)

  const result: Result = {}
  const output = createOutputReader(
    () => body.id,
    (_lines, found) => {
      if (!found) return
      Object.assign(result, found)
      module.send('taskResult', { id: body.id, result: found })
    },
  )
  const polls = Math.ceil((option.timeout ?? 86400) / 5)
  for (let poll = 1; poll < polls; poll++) {
    await sleep(5000)
    const answer = await requestPost(`${module.url}query`, { token: submitted.data?.token }, { retry: 3 })
    if (answer.code !== 0) throw new Fault(answer.msg)
    const { status, logs } = recordOf(answer.data)
    const text = logs ? Buffer.from(logs, 'base64').toString() : ''
    if (text) {
      module.sendLog(text)
      output.take(text)
    }
    if (status === 'running') continue
    output.end()
    if (status !== 'success') throw new Fault(`运行错误：${result.msg || '请在模型日志中查看错误日志'}`)
    module.sendLog('success\n')
    return { result, endTime: Date.now() }
  }
  throw new Fault('timeout')
}

export async function launcherSubmitConfigJsonAndQuery(module: ServerModule, config: LauncherTaskConfig) {
  const { setting, localPath } = module.ServerInfo
  const path = await launcherPrepareConfigJson('setting' in config ? config : { ...config, setting })
  const answer = await launcherSubmitAndQuery(module, {
    id: config.id,
    result: {},
    entryPlaceholders: { CONFIG: path },
    root: localPath,
  })
  await file.deletes(path)
  return answer
}

/** Seconds. One that is too busy to answer may still have heard it. */
const cancelTime = 10

export async function launcherCancel(module: ServerModule) {
  const answer = await requestPost(`${module.url}cancel`, {}, { timeout: cancelTime })
  if (answer.code !== 0) throw new Fault(`cancel ${answer.msg}`)
}
