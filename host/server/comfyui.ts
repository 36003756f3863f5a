/** Packages that run workflows of nodes: their launcher stays, takes tasks from a folder and prints the results. */
import { readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../contract/data'
import { Fault } from '../../contract/fault'
import type { ServerFunctionData } from '../../contract/record'
import { send } from '../../service/http'
import { throughDraft } from '../../service/replace'
import { mainTranslate } from '../lang'
import { getPathEnv } from './environment'
import { exclusiveMethods, promisedResult, taskFailure, type ModelCall } from './exclusive'
import type { ModelFunctionName } from './functions'
import { createOutputReader, launcherCancel } from './launcher'
import type { ServerLink, ServerModule, ServerOperations } from './module'
import { createResident } from './resident'
import { findWorkflow, listWorkflows, restoreWorkflow, workflowField, type Workflow } from './workflows'

type Result = Record<string, any>

interface Served {
  /** The workflow that serves a call which names none, or why there is none. */
  workflow: string | { missing: Parameters<typeof mainTranslate>[0] }
  /** What the call hands over beside its parameters, by the names that workflows know. */
  inputs?(data: ServerFunctionData): Record<string, unknown>
  images?(data: ServerFunctionData): string[]
}

const prompt = ({ prompt }: ServerFunctionData) => ({ prompt })

const served: Record<ModelFunctionName, Served> = {
  general: { workflow: { missing: 'error.comfyuiWorkflowRequired' } },
  textToImage: { workflow: 'textToImageSd15Demo', inputs: prompt },
  imageToImage: {
    workflow: 'imageToImageSd15Demo',
    inputs: prompt,
    images: ({ image }) => (image ? [image] : []),
  },
  textToVideo: { workflow: 'minimaxH3', inputs: prompt },
  imageToVideo: { workflow: 'imageToVideoMiniMaxDemo', inputs: prompt, images: ({ images }) => images ?? [] },
  videoGen: { workflow: 'latentsync', inputs: ({ video, audio }) => ({ videoPath: video, audioPath: audio }) },
  asr: { workflow: { missing: 'error.comfyuiNoAsrWorkflow' }, inputs: ({ audio }) => ({ audioPath: audio }) },
  soundTts: { workflow: { missing: 'error.comfyuiNoSoundTtsWorkflow' }, inputs: ({ text }) => ({ text }) },
  soundClone: {
    workflow: { missing: 'error.comfyuiNoSoundCloneWorkflow' },
    inputs: ({ text, promptAudio, promptText }) => ({ text, promptAudio, promptText }),
  },
}

/** How long the server may take to say that it is there, in milliseconds. */
const pingTime = 10_000

const isGiven = (value: unknown) => value != null && value !== ''

/** Files are the call's own; of texts the form of the workflow has the last word. */
function taskParam({ inputs }: Served, data: ServerFunctionData) {
  const param: Result = { ...inputs?.(data), ...data.param }
  for (const [name, value] of Object.entries(inputs?.(data) ?? {}))
    if (isGiven(value) && (name.endsWith('Path') || !isGiven(param[name]))) param[name] = value
  return param
}

export function createComfyUI(link: ServerLink): ServerOperations {
  const folder = link.ServerInfo.localPath
  const queue = join(folder, 'velmora-queue')
  /** The call in progress; `settle` takes its result, or why there is none. */
  let task: { id: string; result: Result; settle(failure?: Error): void } | null = null

  const output = createOutputReader(
    () => task?.id,
    (_lines, found) => {
      if (!task || !found) return
      Object.assign(task.result, found)
      if (['url', 'error', 'msg', 'End'].some(key => Object.hasOwn(task!.result, key))) task.settle()
    },
  )
  const launcher = createResident(link, {
    id: 'comfyui',
    mode: { type: 'watch', watchDelay: 3 },
    variables: () => ({
      PATH: getPathEnv([folder, join(folder, 'binary')]),
      PYTHONIOENCODING: 'utf-8',
      VELMORA_SERVER_DEV: '1',
    }),
    heard: output.take,
    ended() {
      if (!task) return
      link.sendLog('ComfyUI process exited before task result, task aborted\n')
      task.settle(new Fault(mainTranslate('error.comfyuiServiceExited')))
    },
  })

  async function run({ name, data, timeout }: ModelCall) {
    link.send('taskRunning', { id: data.id })
    const { workflow, images } = served[name]
    const comfyuiName = data.comfyuiName || data.param?.comfyuiName || workflow
    if (typeof comfyuiName !== 'string') throw new Fault(mainTranslate(comfyuiName.missing))
    if (!launcher.isRunning()) throw new Fault(mainTranslate('error.comfyuiServiceExited'))
    const param = taskParam(served[name], data)
    const modelConfig = { type: 'comfyuiWorkflow', comfyuiName, ...(images && { images: images(data) }), param }
    const content = { id: data.id, mode: 'local', modelConfig, setting: link.ServerInfo.setting }
    const file = `${Date.now()}_${data.id}.queue.json`
    const result: Result = {}
    let limit: NodeJS.Timeout | undefined
    try {
      const ended = new Promise<void>((resolve, reject) => {
        const settle = (failure?: Error) => (failure ? reject(failure) : resolve())
        task = { id: data.id, result, settle }
        const late = () => settle(new Fault(mainTranslate('error.comfyuiTaskNoResult')))
        limit = setTimeout(late, (timeout || 86400) * 1000)
      })
      // The launcher takes a file as soon as it sees its name.
      await throughDraft(join(queue, file), draft => writeFile(draft, JSON.stringify(content)))
      link.sendLog(`Task queued: ${file}\n`)
      await ended
      link.send('taskResult', { id: data.id, result })
    } finally {
      clearTimeout(limit)
      task = null
      // A task that nobody waits for is not to be done.
      await rm(join(queue, file), { force: true })
    }
    return name === 'general' ? generalResult(result) : promisedResult(name, result)
  }

  function generalResult(result: Result) {
    const { url = null, files } = result
    if (!('url' in result) && !('files' in result)) throw taskFailure(result)
    return { url, files: files ?? (url ? [url] : []) }
  }

  /** What an earlier run of the application has left would be done before anything else. */
  async function clearQueue() {
    const left = await readdir(queue).catch(() => [])
    for (const name of left) if (name.endsWith('.queue.json')) await rm(join(queue, name), { force: true })
  }

  async function config() {
    const workflows = (await listWorkflows(folder)).map(describe)
    const functions = Object.keys(served).map(name => {
      const own = workflows.filter(({ biz }) => biz === name)
      return [name, { content: '', workflows: own, param: own[0]?.param ?? [] }]
    })
    const httpUrl = launcher.port() ? launcher.url() : null
    const all = { comfyui: { content: '', param: [] }, ...Object.fromEntries(functions) }
    return { code: 0, msg: 'ok', data: { httpUrl, content: '', workflows, functions: all } }
  }

  return {
    get url() {
      return launcher.url()
    },
    async start() {
      if (!launcher.isRunning()) await clearQueue()
      await launcher.start()
    },
    async ping() {
      // At work it may be too busy to answer, and whoever takes it for dead would start it anew.
      if (task) return true
      if (!launcher.port()) return false
      try {
        const response = await send(`${launcher.url()}system_stats`, { signal: AbortSignal.timeout(pingTime) })
        const answer = await response.json()
        return isRecord(answer) && Boolean(answer.system)
      } catch {
        return false
      }
    },
    stop: () => launcher.stop(),
    async cancel(this: ServerModule) {
      const cancelled = task
      // Whether its launcher obeys, and what it reports then, is its own affair.
      const giveUp = () => cancelled?.settle(new Fault(mainTranslate('error.comfyuiTaskNoResult')))
      await launcherCancel(this).finally(giveUp)
    },
    config,
    async restoreWorkflow({ comfyuiName }: { comfyuiName?: unknown }) {
      if (!comfyuiName) return { code: -1, msg: 'comfyuiName required' }
      const workflow = await findWorkflow(folder, comfyuiName)
      return { code: 0, msg: 'ok', data: { restored: workflow ? await restoreWorkflow(workflow) : false } }
    },
    ...exclusiveMethods(run),
  }
}

const describe = ({ key, title, description, param, hasUserConfig, biz }: Workflow) => ({
  key,
  title,
  description,
  param: param.map(workflowField),
  hasUserConfig,
  biz,
})
