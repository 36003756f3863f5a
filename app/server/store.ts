/** The model servers of this machine: their records, starting and stopping them, and every call of a model. */
import dayjs from 'dayjs'
import { defineStore } from 'pinia'
import { computed, reactive, ref } from 'vue'
import { Fault, faultText } from '../../contract/fault'
import { serverLogStart } from '../../contract/file-name'
import type { ServerFunctionData, ServerFunctionResult, ServerInfo, ServerRecord } from '../../contract/record'
import { ObjectUtil } from '../lib/object'
import { sleep, waitUntil } from '../lib/wait'
import { generateTaskId, taskOfCall } from '../task/callId'
import { onChange } from '../task/change'
import type { TaskId } from '../task/queue'
import { TaskService } from '../task/service'
import { useServerCloudStore } from './cloud'
import { createServerCalls } from './calls'
import { createServerEventChannel } from './event'
import {
  EnumServerStatus,
  generateServerKey,
  isCloudName,
  needsNoStart,
  type AnyServerRecord,
  type LiveServerRecord,
  type ServerRuntime,
} from './record'
import { mergeScanned, scanModelFolder } from './scan'
import { useTaskStore } from '../task/store'

const { STOPPED, STARTING, RUNNING, STOPPING, ERROR } = EnumServerStatus

/** How long a server may take until it answers its first ping, and the pause between two pings. */
const startTime = 300_000
const pingPause = 2_000
const stopSeconds = 60

type Named = { name: string; version: string }

export const useServerStore = defineStore('server', () => {
  const cloud = useServerCloudStore()
  const isReady = ref(false)
  const stored = ref<ServerRecord[]>([])
  const runtimes = reactive(new Map<string, ServerRuntime>())
  const calls = createServerCalls(async key => {
    const record = getByKey(key)
    if (record) await cancel(record)
  })
  /** Starts of ComfyUI that calls wait for. */
  const waking = new Map<string, Promise<ServerInfo>>()

  const records = computed(() => stored.value.map(withState))

  function withState(record: ServerRecord): LiveServerRecord {
    const runtime = runtimes.get(record.key)
    const status = needsNoStart(record) ? RUNNING : (runtime?.status ?? STOPPED)
    return { ...record, status, runtime: runtime ?? { status } }
  }

  // Loading

  async function reloadRecords() {
    const list = await $mapi.storage.get<ServerRecord[]>('server', 'records', [])
    stored.value = list.filter(({ type }) => type !== 'cloud')
    await refresh()
  }

  /** Takes up the packages in the model folder. Records whose package has gone stay. */
  async function refresh() {
    for (const scanned of await scanModelFolder()) {
      const known = findStored(scanned)
      if (!known) await add(scanned)
      else if (JSON.stringify(mergeScanned(known, scanned)) !== JSON.stringify(known))
        await save(mergeScanned(known, scanned))
    }
  }

  async function init() {
    await reloadRecords().catch(error => $mapi.log.error('Server.Init.Error', faultText(error)))
    isReady.value = true
  }
  const loaded = init()
  onChange(null, (bizId, type, biz) => {
    // The runs of workflows have ids of their own.
    if (biz === 'Workflow') return
    // A task that failed for another reason, such as its time limit, may have left a call behind.
    const isLeft = type === 'fail' && calls.worksFor(String(bizId))
    if (type === 'requestCancel' || isLeft)
      cancelTask(bizId).catch(error => $mapi.log.error('Server.CancelTask.Error', faultText(error)))
  })

  // Records

  const findStored = ({ key }: { key: string }) => stored.value.find(record => record.key === key)
  const findRecord = ({ key }: { key: string }) => records.value.find(record => record.key === key)

  const getByKey = (key: string): LiveServerRecord | ReturnType<typeof cloud.getByKey> =>
    isCloudName(key) ? cloud.getByKey(key) : findRecord({ key })

  const getByNameVersion = (name: string, version: string) => getByKey(generateServerKey({ name, version }))

  async function add(record: ServerRecord) {
    if (findStored(record)) return
    // What could not be stored is not shown either.
    await $mapi.server.saveRecord(record)
    if (!findStored(record)) stored.value.unshift(record)
  }

  async function save(record: ServerRecord) {
    stored.value = stored.value.map(one => (one.key === record.key ? record : one))
    await $mapi.server.saveRecord(record)
  }

  async function updateSetting(key: string, setting: Record<string, any>) {
    const record = findStored({ key })
    if (record) await save({ ...record, setting: { ...record.setting, ...setting } })
  }

  async function remove(record: { key: string }) {
    const found = findRecord(record)
    if (!found) return
    const idle = needsNoStart(found) || found.status === STOPPED || found.status === ERROR
    if (!idle) {
      if (found.type === 'localDir') throw new Fault('StatusError')
      await stop(found)
      const ended = () => [STOPPED, ERROR].some(status => findRecord(found)?.status === status)
      if (!(await waitUntil(ended, 100, stopSeconds))) throw new Fault('StatusError')
    }
    void $mapi.server.deletes(await serverInfo(found))
    // The path is read from a document: only a package's own folder may go.
    if (found.type === 'local' && /^model\/(?!\.{1,2}$)[^/\\]+$/.test(found.localPath))
      await $mapi.file.deletes(found.localPath, { isDataPath: true })
    stored.value = stored.value.filter(({ key }) => key !== found.key)
    runtimes.delete(found.key)
    await $mapi.server.removeRecord(found.key)
  }

  // What is known of a server while the page lives

  function getServerRuntime(record: AnyServerRecord): ServerRuntime {
    if (!runtimes.has(record.key)) {
      const always = needsNoStart(record)
      runtimes.set(record.key, {
        status: always ? RUNNING : STOPPED,
        autoStartStatus: STOPPED,
        eventChannelName: '',
        logFile: always ? logFile(record) : '',
        startTimestampMS: 0,
      })
    }
    const runtime = runtimes.get(record.key)!
    // A server that nobody starts gets its new channel here when the old one has closed.
    if (needsNoStart(record) && !runtime.eventChannelName) openChannel(runtime)
    return runtime
  }

  function openChannel(runtime: ServerRuntime) {
    const name = createServerEventChannel(status => {
      __page.destroyChannel(name)
      // The end of an earlier start says nothing about the present one.
      if (runtime.eventChannelName !== name) return
      Object.assign(runtime, { status, eventChannelName: '' })
      reportRunningServerCount()
    })
    runtime.eventChannelName = name
  }

  const logFile = (record: Named, start = '') =>
    `logs/${serverLogStart(record)}${[dayjs().format('YYYYMMDD'), start].filter(Boolean).join('_')}.log`

  function reportRunningServerCount() {
    const running = records.value.filter(
      record => record.type === 'localDir' && !record.autoStart && record.status === RUNNING,
    )
    void $mapi.server.runningServerCount(running.length)
  }

  /** What the host needs to address the server. */
  async function serverInfo(record: AnyServerRecord): Promise<ServerInfo> {
    const { logFile, eventChannelName } = getServerRuntime(record)
    const { name, version, type, setting = {} } = record
    const localPath = ['local', 'remote'].includes(type)
      ? await $mapi.file.fullPath(record.localPath)
      : record.localPath || record.key
    const config = { ...record, ...(type !== 'cloud' && withState(record as ServerRecord)) }
    return ObjectUtil.clone({ localPath, name, version, type, setting, logFile, eventChannelName, config })
  }

  // Starting and stopping

  async function start(record: { key: string }) {
    const found = findRecord(record)
    if (!found) throw new Fault('RecordNotFound')
    if (found.status === RUNNING || found.status === STARTING) return
    if (found.status === STOPPING) throw new Fault('StatusError')
    const { info, isCurrent } = await launch(found)
    void followStart(getServerRuntime(found), info, isCurrent)
  }

  /** Begins a new run of the server with a log file and an event channel of its own. */
  async function launch(record: AnyServerRecord) {
    const runtime = getServerRuntime(record)
    const now = Date.now()
    Object.assign(runtime, { status: STARTING, startTimestampMS: now, logFile: logFile(record, String(now)) })
    openChannel(runtime)
    const channel = runtime.eventChannelName
    /** The server has neither ended nor been stopped or started anew. */
    const isCurrent = () => runtime.status === STARTING && runtime.eventChannelName === channel
    const info = await serverInfo(record)
    try {
      await $mapi.server.start(info)
    } catch (error) {
      __page.destroyChannel(channel)
      if (isCurrent()) Object.assign(runtime, { status: ERROR, eventChannelName: '' })
      throw error
    }
    return { info, isCurrent }
  }

  const ping = (info: ServerInfo) => $mapi.server.ping(info).catch(() => false)

  async function followStart(runtime: ServerRuntime, info: ServerInfo, isCurrent: () => boolean) {
    const accepted = Date.now()
    while (true) {
      await sleep(pingPause)
      if (!isCurrent()) return
      if (Date.now() - accepted > startTime) return giveUpStart(runtime, info)
      const answers = await ping(info)
      if (answers && isCurrent()) {
        runtime.status = RUNNING
        return reportRunningServerCount()
      }
    }
  }

  /** With its channel closed the end of the server does not hide the failure. */
  function giveUpStart(runtime: ServerRuntime, info: ServerInfo) {
    __page.destroyChannel(info.eventChannelName)
    Object.assign(runtime, { status: ERROR, eventChannelName: '' })
    $mapi.server.stop(info).catch(error => $mapi.log.error('Server.Stop.Error', faultText(error)))
  }

  async function stop(record: { key: string }) {
    const found = findRecord(record)
    if (!found || found.status === STOPPED || found.status === ERROR) return
    const runtime = getServerRuntime(found)
    runtime.status = STOPPING
    try {
      await $mapi.server.stop(await serverInfo(found))
    } catch (error) {
      // It goes on, and can be stopped again.
      if (runtime.status === STOPPING) runtime.status = found.status
      throw error
    }
  }

  // Calls

  /** Calls a model function. A failure in the server is an answer with code -1. */
  async function call(
    server: ServerInfo,
    functionName: string,
    data: ServerFunctionData,
    option: { timeout?: number } = {},
  ): Promise<ServerFunctionResult> {
    const record = getByNameVersion(server.name, server.version)
    if (!record) throw new Fault('ServerNotFound')
    const task = taskOfCall(data?.id)
    const end = calls.begin({ key: record.key, row: task?.bizId ?? '' })
    showCalls(record)
    try {
      const awake = record.config?.type === 'comfyui' ? await wakeComfyUI(record) : server
      // Work that was given up but has not noticed yet keeps no server busy.
      if (task) useTaskStore().cancelCheck(task.biz, task.bizId)
      const { logFile, eventChannelName } = awake
      const info = { ...server, logFile, eventChannelName }
      return await $mapi.server.callFunctionWithException(info, functionName, data, option)
    } finally {
      end()
      showCalls(record)
    }
  }

  function showCalls(record: AnyServerRecord) {
    const runtime = needsNoStart(record) && getServerRuntime(record)
    if (runtime) runtime.autoStartStatus = calls.isBusy(record.key) ? RUNNING : STOPPED
  }

  /** Makes sure that ComfyUI answers, and that it is started only once for all who need it. */
  function wakeComfyUI(record: AnyServerRecord) {
    const awake = waking.get(record.key) ?? wake(record).finally(() => waking.delete(record.key))
    waking.set(record.key, awake)
    return awake
  }

  async function wake(record: AnyServerRecord): Promise<ServerInfo> {
    const runtime = getServerRuntime(record)
    const answers = await ping(await serverInfo(record))
    if (!answers && runtime.status !== STARTING) await launch(record)
    else if (!runtime.eventChannelName) openChannel(runtime)

    const info = await serverInfo(record)
    const limit = Date.now() + startTime
    while (!answers && !(await ping(info))) {
      // It has ended, or the user stops it.
      if (runtime.status !== STARTING) throw new Fault('ServerNotRunning')
      if (Date.now() > limit) {
        giveUpStart(runtime, info)
        throw new Fault('comfyui server start timeout')
      }
      await sleep(pingPause)
    }
    if (runtime.status !== STOPPING) runtime.status = RUNNING
    reportRunningServerCount()
    return info
  }

  async function cancel(record: { key: string }) {
    const found = findRecord(record)
    if (found?.status !== RUNNING) throw new Fault('StatusError')
    await $mapi.server.cancel(await serverInfo(found))
  }

  async function cancelTask(bizId: number) {
    const { serverName: name, serverVersion: version } = (await TaskService.get(bizId)) ?? {}
    await calls.cancelRow(String(bizId), name && version ? [generateServerKey({ name, version })] : [])
  }

  /** What a runner needs: the task's row and its server, if it names one. */
  async function prepareForTask(bizId: TaskId) {
    const record = await TaskService.get(bizId)
    if (!record) throw new Fault('record not found')
    if (!record.serverName || !record.serverVersion) return { record, server: null, serverInfo: null }
    const server = getByNameVersion(record.serverName, record.serverVersion)
    if (!server) throw new Fault('server not found')
    return { record, server, serverInfo: await serverInfo(server) }
  }

  return {
    isReady,
    records,
    /** Resolves once the servers of this machine and of the cloud are loaded, as far as they can be. */
    waitReady: async () => void (await Promise.all([loaded, cloud.waitReady()])),
    reloadRecords,
    refresh,
    prepareForTask,
    generateTaskId,
    start,
    stop,
    cancel,
    updateSetting,
    delete: remove,
    add,
    getByKey,
    getByNameVersion,
    generateServerKey,
    call,
    serverInfo,
    getServerRuntime,
  }
})
