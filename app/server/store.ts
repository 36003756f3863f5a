/** The model servers that the user has: their records, and starting and stopping them. */
import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { Fault, faultText } from '../../contract/fault'
import { generateServerKey, type ServerInfo, type ServerRecord } from '../../contract/record'
import { ObjectUtil } from '../lib/object'
import { generateTaskId } from '../task/callId'
import { createServerCalls } from './calls'
import { useServerCloudStore } from './cloud'
import { EnumServerStatus, isCloudName, needsNoStart, type AnyServerRecord, type LiveServerRecord } from './record'
import { createServerRuntimes } from './runtimes'
import { packageChange, scanPackages } from './scan'
import { createServerStarts } from './starts'

const { STOPPED, STARTING, RUNNING, STOPPING, ERROR } = EnumServerStatus

export const useServerStore = defineStore('server', () => {
  const cloud = useServerCloudStore()
  const isReady = ref(false)
  const stored = ref<ServerRecord[]>([])
  /** What is wrong with packages that can't be read. */
  const problems = ref<string[]>([])
  /** The keys of all packages found so far. Those without a record were deleted by the user. */
  const seen = new Set<string>()
  const runtimes = createServerRuntimes()
  const { getServerRuntime, openChannel, end, forget } = runtimes
  const { launch, followStart, wakeComfyUI, ping } = createServerStarts(runtimes, serverInfo)

  const records = computed(() => stored.value.map(withState))

  function withState(record: ServerRecord): LiveServerRecord {
    const runtime = runtimes.all.get(record.key)
    const status = needsNoStart(record) ? RUNNING : (runtime?.status ?? STOPPED)
    return { ...record, status, runtime: runtime ?? { status } }
  }

  // Loading

  async function reloadRecords() {
    const list = await $mapi.storage.get<ServerRecord[]>('server', 'records', [])
    stored.value = list.filter(({ type }) => type !== 'cloud')
    for (const key of runtimes.all.keys()) if (!isCloudName(key) && !findStored({ key })) forget(key)
    await refresh()
  }

  /** Takes up new packages in the model folder, and what has changed in all packages. Servers without theirs stay. */
  async function refresh() {
    const scan = await scanPackages(stored.value)
    problems.value = scan.problems
    for (const scanned of scan.found) {
      seen.add(scanned.key)
      const known = findStored(scanned)
      const change = known && packageChange(known, scanned)
      if (change) await changeRecord(known.key, change)
      else if (!known && scanned.type === 'local') await add(scanned)
    }
  }

  async function init() {
    const failed = (error: unknown) => $mapi.log.error('Server.Init.Error', faultText(error))
    await reloadRecords().catch(failed)
    await takeUpStarted().catch(failed)
    isReady.value = true
  }

  /** Servers outlive the page that has started them. */
  async function takeUpStarted() {
    for (const { localPath, logFile, config } of await $mapi.server.listStarted()) {
      const record = findRecord({ key: config.key })
      if (!record || needsNoStart(record) || (await serverInfo(record)).localPath !== localPath) continue
      const runtime = getServerRuntime(record)
      const { startTimestampMS = 0 } = config.runtime ?? {}
      Object.assign(runtime, { status: STARTING, logFile, startTimestampMS })
      openChannel(runtime)
      const info = await serverInfo(record)
      if (await ping(info)) runtime.status = RUNNING
      else void followStart(runtime, info)
    }
  }
  const loaded = init()

  // Records

  const findStored = ({ key }: { key: string }) => stored.value.find(record => record.key === key)
  const findRecord = ({ key }: { key: string }) => records.value.find(record => record.key === key)

  const getByKey = (key: string): LiveServerRecord | ReturnType<typeof cloud.getByKey> =>
    isCloudName(key) ? cloud.getByKey(key) : findRecord({ key })

  /** Waits for the list that the server stands in: the cloud may be silent, which only its own models have to bear. */
  async function find(key: string) {
    await (isCloudName(key) ? cloud.waitReady() : loaded)
    return getByKey(key)
  }

  const getByNameVersion = (name: string, version: string) => getByKey(generateServerKey({ name, version }))

  async function add(record: ServerRecord) {
    if (findStored(record)) return
    // What could not be stored is not shown either.
    await $mapi.server.saveRecord(record)
    if (!findStored(record)) stored.value.unshift(record)
  }

  /** Others may change the same record: only the change is sent. */
  async function changeRecord(key: string, change: Partial<ServerRecord>) {
    const changed = await $mapi.server.changeRecord(key, change)
    if (changed) stored.value = stored.value.map(one => (one.key === key ? changed : one))
  }

  const updateSetting = (key: string, setting: Record<string, any>) => changeRecord(key, { setting })

  /** Whether another server lies in this one's folder or below it, such as a newer version that was just put there. */
  async function isShared(server: ServerRecord) {
    const { found } = await scanPackages([])
    const all = [...stored.value, ...found.filter(({ key }) => !seen.has(key))]
    // The case of letters makes no difference on Windows and macOS. Elsewhere a folder is rather kept.
    const place = async (one: ServerRecord) => `${(await placeOf(one)).replaceAll('\\', '/').toLowerCase()}/`
    const folder = await place(server)
    const others = await Promise.all(all.filter(({ key }) => key !== server.key).map(place))
    return others.some(other => other.startsWith(folder))
  }

  async function remove(record: { key: string }) {
    const found = findRecord(record)
    if (!found) return
    const isIdle = needsNoStart(found) || found.status === STOPPED || found.status === ERROR
    if (!isIdle && found.type === 'localDir') throw new Fault('StatusError')
    const info = await serverInfo(found)
    // A call may have started what needs no start by the user.
    const started = await $mapi.server.listStarted()
    if (started.some(server => generateServerKey(server) === found.key)) await stop(found)
    void $mapi.server.deletes(info)
    // The path is read from a document: only a package's own folder may go.
    const isOwn = found.type === 'local' && /^model\/(?!\.{1,2}$)[^/\\]+$/.test(found.localPath)
    if (isOwn && !(await isShared(found))) await $mapi.file.deletes(found.localPath, { isDataPath: true })
    stored.value = stored.value.filter(({ key }) => key !== found.key)
    forget(found.key)
    await $mapi.server.removeRecord(found.key)
  }

  /** While there are any, the application does not quit. */
  const runningServers = computed(() =>
    records.value.filter(({ type, autoStart, status }) => type === 'localDir' && !autoStart && status === RUNNING),
  )
  watch(
    () => runningServers.value.length,
    count => void $mapi.server.runningServerCount(count),
    { flush: 'sync' },
  )

  const placeOf = async ({ key, type, localPath }: AnyServerRecord) =>
    ['local', 'remote'].includes(type) ? $mapi.file.fullPath(localPath) : localPath || key

  /** What the host needs to address the server. */
  async function serverInfo(record: AnyServerRecord): Promise<ServerInfo> {
    const { logFile, eventChannelName } = getServerRuntime(record)
    const { name, version, type, setting = {} } = record
    const localPath = await placeOf(record)
    const config = type === 'cloud' ? record : withState(record as ServerRecord)
    return ObjectUtil.clone({ localPath, name, version, type, setting, logFile, eventChannelName, config })
  }

  // Starting and stopping

  async function start(record: { key: string }) {
    const found = findRecord(record)
    if (!found) throw new Fault('RecordNotFound')
    if (found.status === RUNNING || found.status === STARTING) return
    if (found.status === STOPPING) throw new Fault('StatusError')
    void followStart(getServerRuntime(found), await launch(found))
  }

  async function stop(record: { key: string }) {
    const found = findRecord(record)
    if (!found || found.status === STOPPED || found.status === ERROR) return
    const runtime = getServerRuntime(found)
    runtime.status = STOPPING
    try {
      await $mapi.server.stop(await serverInfo(found))
      // Not every module tells its end.
      if (runtime.status === STOPPING) end(runtime, STOPPED)
    } catch (error) {
      // It goes on, and can be stopped again.
      if (runtime.status === STOPPING) runtime.status = found.status
      throw error
    }
  }

  const { call, prepareForTask } = createServerCalls({ getByKey, find, serverInfo, getServerRuntime, wakeComfyUI })

  return {
    isReady,
    records,
    problems,
    /** Resolves once the stored servers are loaded. */
    waitReady: () => loaded,
    reloadRecords,
    refresh,
    prepareForTask,
    generateTaskId,
    start,
    stop,
    updateSetting,
    delete: remove,
    add,
    find,
    getByKey,
    getByNameVersion,
    generateServerKey,
    call,
    serverInfo,
    getServerRuntime,
  }
})
