/** Model servers on other machines: their files go there, the task is followed, and its result is fetched. */
import { setTimeout as pause } from 'node:timers/promises'
import { isRecord, recordOf, recordsOf, textOf } from '../../contract/data'
import { Fault, faultText } from '../../contract/fault'
import { functionNames } from '../../contract/form-field'
import { EncodeUtil } from '../../service/encode'
import { log } from '../log'
import { storage } from '../storage'
import { exclusiveMethods, promisedResult, type ModelCall } from './exclusive'
import { defaultsOf, formOf } from './functions'
import { createOutputReader, errorDetect, taskModelConfig } from './launcher'
import type { ServerLink, ServerOperations } from './module'
import { RemoteApi } from './remote-api'
import { fetchFile } from './request'
import { uploadFiles } from './upload'

const taskTime = 24 * 3600_000
const queryPause = 1000
/** How often in a row, and after what pause in milliseconds, a server that does not answer is asked again. */
const retries = 12
const retryPause = 5000

/** The last task of each server, by its address, until its end is known here: it goes on there after a crash. */
const left = {
  all: (): Record<string, { wish: string; token: unknown }> => storage.get('remote', 'tasks', {}),
  find: (address: string, wish: string) => (left.all()[address]?.wish === wish ? left.all()[address].token : undefined),
  set(address: string, task?: { wish: string; token: unknown }) {
    try {
      storage.set('remote', 'tasks', { ...left.all(), [address]: task })
    } catch (error) {
      // A full disk does not end the task.
      log.error('RemoteServer.note.error', faultText(error))
    }
  },
}

/** What the server says of each function. Where it sends the `config.json` of a package, that stands with the program. */
function functionsOf({ functions, ziruVizuva }: Record<string, any>) {
  const known = isRecord(functions) ? functions : recordOf(recordOf(ziruVizuva).functions)
  return Object.fromEntries(functionNames(functions).map(name => [name, { content: '', param: [], ...known[name] }]))
}

/** A form of the page does not show which file the server would take, so one that is empty there is left to the server. */
const isLeftOut = (name: string, param: Record<string, any>) =>
  !Object.hasOwn(param, name) || (!param[name] && Object.hasOwn(recordOf(param._), name))

export function createRemoteServer(link: ServerLink): ServerOperations {
  const address = () => textOf(link.ServerInfo.config.remoteConfig?.url)
  let isStarted = false
  /** The call in progress. */
  let call: { ending: AbortController; isSubmitted: boolean; isLost: boolean } | null = null

  async function run({ name, data }: ModelCall) {
    link.send('taskRunning', { id: data.id })
    const given = taskModelConfig(name, data)
    const wish = EncodeUtil.md5(JSON.stringify([data.id, given]))
    const ending = new AbortController()
    const { signal } = ending
    const own = { ending, isSubmitted: false, isLost: false }
    call = own
    const limit = setTimeout(() => void end('Task timeout'), taskTime)

    async function submit() {
      const upload = (path: string | File) => RemoteApi.upload(address(), path, signal)
      const functions = functionsOf(recordOf(link.ServerInfo.config.config))
      const fields = recordsOf(formOf({ functions }, name, data))
      const modelConfig = await uploadFiles(name, given, fields, upload)
      // After the upload: a file that the server itself names is none of this machine.
      const leftOut = fields.filter(field => isLeftOut(field.name, recordOf(given.param)))
      modelConfig.param = { ...modelConfig.param, ...defaultsOf(leftOut) }
      const task = { id: data.id, mode: 'local', modelConfig, setting: link.ServerInfo.setting }
      const CONFIG = await upload(new File([JSON.stringify(task)], `${data.id}.json`))
      own.isSubmitted = true
      const submitted = await RemoteApi.submit(address(), { entryPlaceholders: { CONFIG } }, signal)
      if (submitted.code) throw new Fault(submitted.msg || 'Remote submit failed')
      left.set(address(), { wish, token: submitted.data?.token })
      own.isLost = false
      return submitted.data?.token
    }
    const resultOf = async (token: unknown) => promisedResult(name, await follow(data.id, token, signal))

    try {
      const known = left.find(address(), wish)
      own.isSubmitted = !!known
      // Where it has ended without a result, or is no longer known, it is done anew.
      const taken = known ? await resultOf(known).catch(() => signal.throwIfAborted()) : undefined
      const result = taken ?? (await resultOf(await submit()))
      if (!('url' in result)) return result
      return { url: await fetchFile(`${address()}/${textOf(result.url).replace(/^\/+/, '')}`, signal) }
    } finally {
      clearTimeout(limit)
      if (own.isSubmitted && !own.isLost) left.set(address())
      call = null
    }
  }

  /** Asks for the task's output until it ends. */
  async function follow(id: string, token: unknown, signal: AbortSignal) {
    const result: Record<string, any> = {}
    const output = createOutputReader(
      () => id,
      (lines, found) => {
        const error = errorDetect(lines)
        Object.assign(result, found, error && { error })
        if (found) link.send('taskResult', { id, result: found })
      },
    )
    while (true) {
      const { code, msg, status, logs } = await query(token, signal)
      if (code) throw new Fault(msg || 'Remote query failed')
      if (logs) link.sendLog(logs)
      output.take(logs)
      if (status === 'success' || status === 'error') output.end()
      if (status === 'success') return result
      if (status === 'error') throw new Fault(textOf(result.error || result.msg) || 'Remote task failed')
      await pause(queryPause, undefined, { signal }).catch(() => signal.throwIfAborted())
    }
  }

  /** A net that is away for a moment ends no task; after a longer time the next try finds it again. */
  async function query(token: unknown, signal: AbortSignal) {
    for (let failed = 0; ; failed++)
      try {
        return await RemoteApi.query(address(), token, signal)
      } catch (thrown) {
        if (signal.aborted) throw thrown
        if (call) call.isLost = failed >= retries
        if (failed >= retries) throw thrown
        await pause(retryPause, undefined, { signal }).catch(() => signal.throwIfAborted())
      }
  }

  /** A server may work for others, too: it is told to stop only while it has a task of ours. */
  async function end(reason: string) {
    if (!call) return
    const { ending, isSubmitted } = call
    ending.abort(new Fault(reason))
    if (!isSubmitted) return
    await RemoteApi.cancel(address()).catch(error => log.error('RemoteServer.cancel.error', faultText(error)))
  }

  return {
    async start() {
      isStarted = true
      link.send('starting', link.ServerInfo)
      try {
        await RemoteApi.config(address())
        link.send('running', link.ServerInfo)
      } catch (error) {
        log.error('RemoteServer.start.error', faultText(error))
        isStarted = false
        link.send('error', link.ServerInfo)
      }
    },
    ping: async () =>
      isStarted &&
      RemoteApi.config(address()).then(
        () => true,
        () => false,
      ),
    stop() {
      isStarted = false
      for (const event of ['stopping', 'stopped', 'success'] as const) link.send(event, link.ServerInfo)
    },
    cancel: () => end('Task cancelled'),
    async config() {
      const { data, msg } = await RemoteApi.config(address())
      if (!data) throw new Fault(msg || 'Remote config fetch failed')
      const about = recordOf(data)
      return {
        code: 0,
        msg: 'ok',
        data: { httpUrl: address(), content: textOf(about.description), functions: functionsOf(about) },
      }
    },
    ...exclusiveMethods(run),
    general: undefined,
  }
}
