/*
 * Drives the server store, the task service and the host together, with small server packages
 * copied from `test/packages`. All tests work on one data folder and, up to the last test, on one
 * store, so they build on each other in their order: `patient` is put in place before the first
 * and deleted near the end, and the record `none` stays to be found in storage later. Servers and
 * tasks move on after a call has returned, so most checks poll with `eventually`. Each test
 * removes what would disturb the next.
 */
import { dataRoot, openPage } from '../../test/mapi'
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { eventually } from '../../test/eventually'
import type { ServerRecord } from '../../contract/record'
import { sendChannel } from '../../host/event'
import { onChange } from '../task/change'
import { soundAsrCall } from '../model/call'
import '../../test/runner'
import type { ModelFormValue } from '../model/value'
import { TaskService } from '../task/service'
import { useServerStore } from './store'
import { useTaskStore } from '../task/store'

const servers = useServerStore()
const packages = resolve('test/packages')
const patient = join(dataRoot, 'model', 'patient')

/**
 * The key must agree with name and version: `remove` compares it with the key generated from each
 * started server. As a `localDir` with `autoStart` off, such a server is started by hand and
 * counts as running.
 */
const record = (name: string, more: Partial<ServerRecord> = {}): ServerRecord => ({
  key: `${name}|1`,
  name,
  title: name,
  version: '1',
  type: 'localDir',
  autoStart: false,
  functions: [],
  localPath: join(packages, name),
  settings: [],
  setting: {},
  config: {},
  ...more,
})
const statusOf = (key: string) => servers.getByKey(key)?.status
const untilStatus = (key: string, status: string) => eventually(() => expect(statusOf(key)).toBe(status))
/**
 * Throws as long as there is no log file, so the callers poll it.
 */
const logOf = (server: ServerRecord) => readFileSync(join(dataRoot, servers.getServerRuntime(server).logFile), 'utf8')
/**
 * The server info is built anew for each call, so it carries the log file and channel of the
 * present runtime.
 */
const say = async (server: ServerRecord, text: string) =>
  servers.call(await servers.serverInfo(server), 'soundTts', { id: 'SoundTts_0', result: {}, param: {}, text })

beforeAll(async () => {
  // The first load must be over before the package is copied. The `refresh` below then finds it as
  // unknown and adds the record `patient|1.0.0`.
  await servers.waitReady()
  cpSync(join(packages, 'patient'), patient, { recursive: true })
  await servers.refresh()
})

test('a server is started, called, found dead, started again and stopped', async () => {
  const resident = record('resident')
  // With null the count is only read. The store's watcher sends it, synchronously, whenever the
  // number of running servers changes.
  const counted = () => $mapi.server.runningServerCount(null)
  await servers.add(resident)
  expect(statusOf(resident.key)).toBe('stopped')

  await servers.start(resident)
  // `start` waits for the launch but not for the server to be up, so the status is still
  // `starting` when it returns.
  expect(statusOf(resident.key)).toBe('starting')
  await untilStatus(resident.key, 'running')
  expect(await counted()).toBe(1)
  expect(await say(resident, 'hello')).toMatchObject({ code: 0, data: { data: { url: 'hello' } } })
  // A `localDir` server that is neither stopped nor failed refuses to be deleted.
  await expect(servers.delete(resident)).rejects.toThrow('StatusError')
  await eventually(() => expect(logOf(resident)).toBe('ready\n'))

  await say(resident, 'crash')
  await untilStatus(resident.key, 'error')
  expect(await counted()).toBe(0)

  await servers.start(resident)
  // Stops it while it may still be starting, which `stop` has to accept as well.
  await servers.stop(resident)
  await untilStatus(resident.key, 'stopped')
  await servers.delete(resident)
  expect(servers.getByKey(resident.key)).toBeUndefined()
})

test('a start that the host refuses is an error at once, and its log tells why', async () => {
  const empty = record('none')
  // Taken before the start, to show that a refused one leaves no event channel open.
  const channels = Object.keys(__page.channel)
  // This record is never deleted; the test of packages expects it as the only one left in storage.
  await servers.add(empty)
  await expect(servers.start(empty)).rejects.toThrow('ServerFileNotFound')
  expect(statusOf(empty.key)).toBe('error')
  expect(Object.keys(__page.channel)).toEqual(channels)
  await eventually(() => expect(logOf(empty)).toContain('ServerFileNotFound'))
})

test('calls start ComfyUI, once for all of them, and it goes with its record', async () => {
  const localPath = join(packages, 'resident')
  const comfy = record('comfy', { localPath, autoStart: true, config: { type: 'comfyui' } })
  await servers.add(comfy)
  // Both calls come while nothing runs yet. A second start would write a second `ready` line to
  // the log, which the exact comparison below would catch.
  const answers = await Promise.all(['one', 'two'].map(text => say(comfy, text)))
  expect(answers.map(({ data }) => data?.data.url)).toEqual(['one', 'two'])
  await eventually(() => expect(logOf(comfy)).toBe('ready\n'))
  // Held from before the deletion, because the store forgets the runtime together with the record.
  const runtime = servers.getServerRuntime(comfy)
  expect(runtime.status).toBe('running')
  await servers.delete(comfy)
  expect(runtime.status).toBe('stopped')
})

test('cancelling a task stops its own call and no other', async () => {
  const key = 'patient|1.0.0'
  const server = { serverName: 'patient', serverTitle: 'Patient', serverVersion: '1.0.0' }
  const speak = () =>
    TaskService.submit({ biz: 'SoundGenerate', ...server, modelConfig: { type: 'SoundTts', text: 'a' } })
  const untilRow = (id: number, row: object) =>
    eventually(async () => expect(await TaskService.get(id)).toMatchObject(row))
  const isBusy = () => servers.getServerRuntime(servers.getByKey(key) as ServerRecord).autoStartStatus === 'running'

  const first = await speak()
  // The second task is submitted only once the first occupies the server, so it has to wait in the
  // queue and is cancelled there.
  await eventually(() => expect(isBusy()).toBe(true))
  const second = await speak()
  await untilRow(second, { status: 'queue' })
  useTaskStore().requestCancel('SoundGenerate', second)
  await untilRow(second, { status: 'fail', statusMsg: 'UserCancel' })
  // `patient` holds its answer back until this file exists. That the first task still succeeds
  // shows that the other's cancelling did not touch it.
  writeFileSync(join(patient, 'go'), '')
  await untilRow(first, { status: 'success' })

  // Without the file the third call would not end by itself, so a server that is free again proves
  // that the cancelling reached it.
  rmSync(join(patient, 'go'))
  const third = await speak()
  await eventually(() => expect(isBusy()).toBe(true))
  useTaskStore().requestCancel('SoundGenerate', third)
  await untilRow(third, { status: 'fail', statusMsg: 'UserCancel' })
  await eventually(() => expect(isBusy()).toBe(false))

  // One for which the server is only a step names it nowhere in its row.
  const failFunc = async (id: number) => void (await TaskService.update(id, { status: 'fail' }))
  const form = { serverKey: key, ...server, param: {} } as ModelFormValue
  // The comma expression waits for the call and then yields `success`, whatever the call has
  // answered.
  const runFunc = async (id: number) => (await soundAsrCall('Dub', id, form, {}, patient), 'success' as const)
  useTaskStore().register('Dub', { runFunc, successFunc: async () => {}, failFunc })
  const fourth = await TaskService.submit({ biz: 'Dub' })
  await eventually(() => expect(isBusy()).toBe(true))
  useTaskStore().requestCancel('Dub', fourth)
  await eventually(() => expect(isBusy()).toBe(false))
})

test('a task can still be cancelled when its server was deleted while it worked', async () => {
  const localPath = join(dataRoot, 'away')
  cpSync(join(packages, 'patient'), localPath, { recursive: true })
  const away = record('away', { localPath, autoStart: true })
  await servers.add(away)
  // Taken while the record exists; the running task goes on using it after the deletion.
  const info = await servers.serverInfo(away)
  // Its module is loaded, so that the call reaches it before the server is deleted.
  await $mapi.server.config(info)
  let state = ''
  async function runFunc(id: number) {
    state = 'works'
    const data = { id: `Away_${id}`, result: {}, param: {}, text: '' }
    // `finally` runs on an answer and on a failure alike, so `ended` means only that the call no
    // longer hangs.
    await servers.call(info, 'soundTts', data).finally(() => (state = 'ended'))
    return 'success' as const
  }
  useTaskStore().register('Away', { runFunc, successFunc: async () => {}, failFunc: async () => {} })
  const id = await TaskService.submit({ biz: 'Away' })
  await eventually(() => expect(state).toBe('works'))
  await servers.delete(away)
  useTaskStore().requestCancel('Away', id)
  await eventually(() => expect(state).toBe('ended'))
})

test('what a server reports reaches the row of its task, also after it has ended once', async () => {
  const server = servers.getByKey('patient|1.0.0') as ServerRecord
  // With the server stopped, the reports below come from the test alone. Its channel must still be
  // heard.
  await servers.stop(server)
  await eventually(() => expect(servers.getServerRuntime(server).status).toBe('stopped'))

  const heard: [number, string][] = []
  onChange('SoundGenerate', (id, type) => void heard.push([id, type]))
  // Inserted directly instead of submitted, so the reports are what sets it running. They name the
  // row by the number at the end of their id: `SoundTts_7` means row 7.
  const id = await $mapi.db.insert(`INSERT INTO data_task (biz, status) VALUES ('SoundGenerate', 'queue')`)
  const { eventChannelName } = await servers.serverInfo(server)
  const report = (type: string, data: object) => sendChannel(eventChannelName, { type, data })
  report('taskRunning', { id: `SoundTts_${id}` })
  for (const result of [{ Device: 'cuda' }, { DeviceName: 'G1' }])
    report('taskResult', { id: `SoundTts_${id}`, result })
  // One `taskRunning` and two `taskResult` make three notices. The two results are merged in the
  // row, not replaced.
  await eventually(() => expect(heard).toEqual(Array(3).fill([id, 'running'])))
  const row = { status: 'running', startTime: expect.any(Number), result: { Device: 'cuda', DeviceName: 'G1' } }
  expect(await TaskService.get(id)).toMatchObject(row)

  await TaskService.update(id, { status: 'fail' })
  report('taskRunning', { id: `SoundTts_${id}` })
  // Sent behind the late `taskRunning` as a marker: once its title is stored, the earlier report
  // has had its turn, and the row must still say `fail`.
  report('liveTalk', { title: 'late', content: 'talk' })
  await eventually(async () =>
    expect(await $mapi.db.select('SELECT title FROM data_storage')).toEqual([{ title: 'late' }]),
  )
  expect(await TaskService.get(id)).toMatchObject({ status: 'fail' })
})

test('a package goes with its record, and nothing else of the disk does', async () => {
  const found = servers.getByKey('patient|1.0.0') as ServerRecord
  expect(found).toMatchObject({ title: 'patient', type: 'local', autoStart: true, functions: ['soundTts'] })
  mkdirSync(join(dataRoot, 'model', 'deep', 'inner'), { recursive: true })
  // Only a folder directly below `model` may be deleted. `model/` names none, `model/..` leads
  // out, and `model/deep/inner` lies one level too deep.
  for (const localPath of ['', 'model', 'model/', 'model/..', 'model/../logs', 'model/deep/inner', 'logs']) {
    const bad = record('bad', { type: 'local', autoStart: true, localPath })
    await servers.add(bad)
    await servers.delete(bad)
  }
  expect(['logs', 'model/deep/inner', 'model/patient'].filter(path => existsSync(join(dataRoot, path)))).toHaveLength(3)

  // One that runs is stopped first.
  cpSync(join(packages, 'resident'), join(dataRoot, 'model', 'resident'), { recursive: true })
  await servers.refresh()
  const running = servers.getByKey('resident|1.0.0') as ServerRecord
  await servers.start(running)
  // Must be read before the deletion, which forgets the runtime.
  const { eventChannelName } = servers.getServerRuntime(running)
  for (const server of [running, found]) await servers.delete(server)
  expect(__page.channel).not.toHaveProperty(eventChannelName)
  expect(existsSync(patient) || existsSync(join(dataRoot, 'model', 'resident'))).toBe(false)
  const stored = await $mapi.storage.get<ServerRecord[]>('server', 'records', [])
  expect(stored.map(({ name }) => name)).toEqual(['none'])
})

test('a folder goes with the last entry that lies in it, and a newer version there runs on', async () => {
  const folder = join(dataRoot, 'model', 'grown')
  cpSync(join(packages, 'resident'), folder, { recursive: true })
  // Overwrites the version in place, as an update of the package would. Each `refresh` then adds a
  // record, so `grown|1` and `grown|2` share one folder.
  const put = (version: string) =>
    writeFileSync(join(folder, 'config.json'), JSON.stringify({ name: 'grown', version, functions: ['soundTts'] }))
  for (const version of ['1', '2']) {
    put(version)
    await servers.refresh()
  }
  const newer = servers.getByKey('grown|2') as ServerRecord
  await servers.start(newer)
  await untilStatus(newer.key, 'running')
  // The started server has the key `grown|2`, so this deletion neither stops it nor takes the
  // folder.
  await servers.delete({ key: 'grown|1' })
  expect(await $mapi.server.listStarted()).toMatchObject([{ version: '2' }])

  // The next one was put there just now.
  put('3')
  // Version 3 has no record yet, but the scan finds it and its key was not seen before, so the
  // folder counts as shared.
  await servers.delete(newer)
  expect(existsSync(folder)).toBe(true)
  await servers.refresh()

  // Differs from the folder in case and by a slash at the end; both are evened out before paths
  // are compared.
  const near = record('near', { localPath: `${folder.toUpperCase()}/` })
  await servers.add(near)
  await servers.delete({ key: 'grown|3' })
  expect(existsSync(folder)).toBe(true)
  await servers.delete(near)

  for (const version of ['4', '5']) {
    put(version)
    await servers.refresh()
  }
  await servers.delete({ key: 'grown|5' })
  expect(existsSync(folder)).toBe(true)
  // The file still says version 5, but that key was seen and has no record any more, so it does
  // not keep the folder.
  await servers.delete({ key: 'grown|4' })
  expect(existsSync(folder)).toBe(false)
})

test('a server outlives the page that has started it; the next one knows it, and ends it without a word from it', async () => {
  const quiet = record('quiet', { localPath: join(dataRoot, 'quiet') })
  mkdirSync(quiet.localPath)
  // `start` reports nothing; only `ping` tells that it is up.
  const script = `let on; module.exports = { start: () => void (on = true), ping: () => on, stop() {
    for (const type of ['stopping', 'stopped']) this.send(type, null)
    on = false
  } }`
  writeFileSync(join(quiet.localPath, 'server.js'), script)
  await servers.add(quiet)
  await servers.start(quiet)
  const { logFile, startTimestampMS } = servers.getServerRuntime(quiet)

  openPage()
  // Must follow `openPage`. This store begins without runtimes and takes the server up from what
  // the host lists as started, with the same log file and start time.
  const next = useServerStore()
  await next.waitReady()
  expect(next.getByKey(quiet.key)).toMatchObject({ status: 'running', runtime: { logFile, startTimestampMS } })
  expect(await $mapi.server.runningServerCount(null)).toBe(1)
  // If no message has ended the runtime by the time the host's stop returns, the store marks it
  // stopped itself.
  await next.stop(quiet)
  expect(next.getByKey(quiet.key)).toMatchObject({ status: 'stopped' })
  expect(await $mapi.server.runningServerCount(null)).toBe(0)
})
