/** The calls of model functions: what they need, which are in progress, and how those of a task end with it. */
import { Fault, faultText } from '../../contract/fault'
import {
  generateServerKey,
  namedServerKey,
  type ServerFunctionData,
  type ServerFunctionResult,
  type ServerInfo,
} from '../../contract/record'
import { sleep } from '../lib/wait'
import { taskOfCall } from '../task/callId'
import { onChange } from '../task/change'
import type { TaskId } from '../task/queue'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'
import { EnumServerStatus, isComfyUI, needsNoStart, type CloudServerRecord, type LiveServerRecord } from './record'
import type { ServerRuntimes } from './runtimes'
import type { ServerStarts } from './starts'

const { STOPPED, RUNNING } = EnumServerStatus

type Server = LiveServerRecord | CloudServerRecord

interface KnownServers extends Pick<ServerRuntimes, 'getServerRuntime'>, Pick<ServerStarts, 'wakeComfyUI'> {
  getByKey(key: string): Server | undefined
  find(key: string): Promise<Server | undefined>
  serverInfo(record: Server): Promise<ServerInfo>
}

interface ServerCall {
  /** Of the server. */
  key: string
  /** Id of the task row that it works for, or empty. */
  row: string
  /** Whom it was sent to: the user may delete the server while it works. */
  server: ServerInfo
  cancelled?: boolean
}

export function createServerCalls({ getByKey, find, serverInfo, getServerRuntime, wakeComfyUI }: KnownServers) {
  /** Oldest first. */
  const calls: ServerCall[] = []

  /** Calls a model function. A failure in the server is an answer with code -1. */
  async function call(
    server: ServerInfo,
    functionName: string,
    data: ServerFunctionData,
    option: { timeout?: number; taskIdResultKey?: string } = {},
  ): Promise<ServerFunctionResult> {
    const record = getByKey(generateServerKey(server))
    if (!record) throw new Fault('ServerNotFound')
    const task = taskOfCall(data?.id)
    const own = { key: record.key, row: task?.bizId ?? '', server }
    calls.push(own)
    showWork(record)
    try {
      const awake = isComfyUI(record) ? await wakeComfyUI(record) : server
      // Work that was given up but has not noticed yet keeps no server busy.
      if (task) useTaskStore().cancelCheck(task.biz, task.bizId)
      const { logFile, eventChannelName } = awake
      const info = { ...server, logFile, eventChannelName }
      return await $mapi.server.callFunctionWithException(info, functionName, data, option)
    } finally {
      calls.splice(calls.indexOf(own), 1)
      showWork(record)
    }
  }

  function showWork(record: Server) {
    const isBusy = calls.some(({ key }) => key === record.key)
    if (needsNoStart(record)) getServerRuntime(record).autoStartStatus = isBusy ? RUNNING : STOPPED
  }

  /** What a runner needs: the task's row and its server, if it names one. */
  async function prepareForTask(bizId: TaskId) {
    const record = await TaskService.get(bizId)
    if (!record) throw new Fault('record not found')
    const { serverName, serverVersion } = record
    if (!serverName || !serverVersion) return { record, server: null, serverInfo: null }
    const server = await find(namedServerKey({ serverName, serverVersion }))
    if (!server) throw new Fault('server not found')
    return { record, server, serverInfo: await serverInfo(server) }
  }

  // Cancelling

  onChange(null, (bizId, type, biz) => {
    // The runs of workflows have ids of their own.
    if (biz === 'Workflow') return
    // A task that failed for another reason, such as its time limit, may have left a call behind.
    const isLeft = type === 'fail' && calls.some(({ row, cancelled }) => row === String(bizId) && !cancelled)
    if (type === 'requestCancel' || isLeft)
      cancelTask(bizId).catch(error => $mapi.log.error('Server.CancelTask.Error', faultText(error)))
  })

  /** Stops what works for a task, also on the server that it names. A server that works for another is left alone. */
  async function cancelTask(bizId: number) {
    const { serverName, serverVersion } = (await TaskService.get(bizId)) ?? {}
    const row = String(bizId)
    const keys = new Set(calls.filter(call => call.row === row).map(({ key }) => key))
    if (serverName && serverVersion) keys.add(namedServerKey({ serverName, serverVersion }))
    const cancels = [...keys].map(key => {
      // A server does one call at a time, the oldest.
      const working = calls.find(call => call.key === key)
      if (!working) return cancelServer(key)
      return working.row === row && cancelCall(working)
    })
    await Promise.all(cancels)
  }

  /** A cancel that reaches the server before it has begun with the call is lost, so another follows. */
  async function cancelCall(call: ServerCall) {
    if (call.cancelled) return
    call.cancelled = true
    for (let pause = 1000; calls.includes(call); pause *= 2) {
      await cancelServer(call.key, call.server)
      await sleep(pause)
    }
  }

  async function cancelServer(key: string, deleted?: ServerInfo) {
    const record = getByKey(key)
    if (!record && deleted) return $mapi.server.cancel(deleted)
    if (record?.status !== RUNNING) throw new Fault('StatusError')
    await $mapi.server.cancel(await serverInfo(record))
  }

  return { call, prepareForTask }
}
