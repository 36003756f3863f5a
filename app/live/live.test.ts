/*
 * Drives the live store against a server from the test package, and checks what reached it by
 * reading the requests.jsonl in that server's folder. Store, server and stored records are shared,
 * so the order of the tests counts: the second one starts the server for those after it, and
 * knowledge added by one test is still there in the next. Changes of state are mostly awaited with
 * eventually, since they may land after the call that caused them.
 */
import { dataRoot } from '../../test/mapi'
import { cpSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { eventually } from '../../test/eventually'
import { broadcast } from '../../host/event'
import { findFreePort } from '../../host/httpapi/address'
import { translate } from '../lang'
import { DataStorageService } from '../lib/dataStorage'
import { Dialog } from '../lib/dialog'
import { useServerStore } from '../server/store'
import { restoreConfig } from './config'
import { openRoom } from './room'
import { pauses, useLiveStore } from './store'

const folder = join(dataRoot, 'model', 'live')
const key = 'server-live|1.0.0'
// An imported binding cannot be reassigned, so the shorter pauses are written into the object
// itself.
Object.assign(pauses, { status: 100, change: 50, update: 300, save: 0, answer: 500 })

const live = useLiveStore()
const servers = useServerStore()

/**
 * Reads the file anew at each call and gives the bodies sent to exactly this path, oldest first.
 */
const requests = (path: string): any[] =>
  readFileSync(join(folder, 'requests.jsonl'), 'utf8')
    .split('\n')
    .filter(Boolean)
    .map(line => JSON.parse(line))
    .filter(([url]) => url === path)
    .map(([, body]) => body)
const untilStatus = (status: string) => eventually(() => expect(live.status).toBe(status))

/**
 * The given content is spread last, so it wins over these defaults.
 */
const know = (title: string, content: object) =>
  DataStorageService.add('LiveKnowledge', { title, content: { enable: true, replies: [], url: '', ...content } })

beforeAll(async () => {
  await servers.waitReady()
  // The package must lie in its folder before the refresh, and the port is set before any test
  // starts the server.
  cpSync('test/packages/live', folder, { recursive: true })
  await servers.refresh()
  await servers.updateSetting(key, { port: await findFreePort() })
  await live.waitReady()
  Object.assign(live.localConfig, { mode: 'audio' })
})

const startServer = async () => {
  await servers.start({ key })
  await eventually(() => expect(live.available).toBe(true))
}

test('stored settings come back, and what is empty or strange takes its default', () => {
  // restoreConfig walks the names of the defaults, so "audio" is never copied. The delay of 0
  // counts as empty and becomes 5, and voiceId "x" is a string where a number belongs, so it stays
  // 0.
  const stored = {
    mode: 'audio',
    audio: { old: 1 },
    avatar: { width: 1080 },
    config: { flowTalkDelayMin: 0, voiceId: 'x' },
  }
  const { mode, avatar, config, ...others } = restoreConfig(stored)
  expect([mode, avatar]).toEqual(['audio', { width: 1080, height: 720, avatarId: 0 }])
  expect([config.flowTalkDelayMin, config.voiceId, 'audio' in others]).toEqual([5, 0, false])
})

test('whoever can speak for the live is known by name', async () => {
  await startServer()
  await live.configUpdate()
  expect(live.ttsProviders).toMatchObject([{ name: 'own', title: 'Own voice', param: [{ name: 'speed' }] }])
})

test('what is missing is said, and nothing is sent', async () => {
  // Works only while no flowTalk record exists, so it must run before the next test adds one. The
  // rejection is the translated text itself, not an Error.
  await expect(live.start()).rejects.toBe(translate('live.noLoopMaterialSelected'))
  expect(live.status).toBe('stopped')
})

test('clicks in any order give one scene in one state', async () => {
  await know('Opening hours', { type: 'flowTalk', reply: 'From six', replies: [{ value: 'From 6', id: 3 }] })
  await Promise.all([live.start(), live.start()])
  await untilStatus('running')
  // toMatchObject still compares the length of arrays, so a second scene/start would fail here.
  // The reply comes first among the talks, then the replies.
  expect(requests('scene/start')).toMatchObject([
    {
      scene: {
        id: 'live',
        data: { flowTalks: [{ title: 'Opening hours', talks: [{ value: 'From six' }, { value: 'From 6' }] }] },
      },
    },
  ])
  await Promise.all([live.stop(), live.start(), live.stop()])
  await untilStatus('stopped')
  await Promise.all([live.start(), live.stop()])
  await untilStatus('stopped')
  // Four calls of start have sent one scene/start, and three of stop have sent two scene/stop.
  expect([requests('scene/start').length, requests('scene/stop').length]).toEqual([1, 2])
})

test('changes of the knowledge reach the live together, without another scene', async () => {
  await live.start()
  await untilStatus('running')
  await know('Fish', { type: 'user', keywords: 'fish', reply: 'Fresh today' })
  // All three calls fall within one update pause of 300, so a single scene/update carries them.
  for (let change = 0; change < 3; change++) live.onKnowledgeUpdate()
  await eventually(() => expect(requests('scene/update')).toHaveLength(1))
  expect(requests('scene/update')[0].scene).toMatchObject({
    config: { flowTalkMode: 'order', flowTalkDelayMin: 5 },
    data: { users: [{ title: 'Fish', keywords: 'fish', talks: [{ value: 'Fresh today' }] }] },
  })
})

test('what happens in the room is kept as it came, and told to the live', async () => {
  const file = await $mapi.file.hubSaveContent('mine', { ext: 'txt' })
  broadcast('MonitorEvent', { type: 'Comment', data: { username: '<b>', content: 'Hello', url: file } })
  broadcast('MonitorEvent', { type: 'Gift', data: { username: 'Ann' } })
  await eventually(() => expect(requests('scene/event')).toHaveLength(1))
  // The url is kept in the stored record but not sent on, and the Gift reaches the store without a
  // scene/event.
  expect(requests('scene/event')[0]).toEqual({
    sceneId: 'live',
    type: 'Comment',
    data: { username: '<b>', content: 'Hello' },
  })
  expect(live.liveMonitorEvent?.type).toBe('Gift')
  const { total, records } = await DataStorageService.listPage('LiveEvent', 1, 10, { title: 'Comment' })
  expect([total, records[0].content.url]).toEqual([1, file])
  await DataStorageService.delete(records[0])
  // The room merely named this file, so deleting the record must leave it in place.
  expect(await $mapi.file.exists(file)).toBe(true)
})

test('a room that floods is told of, and fills no database', async () => {
  const tip = vi.spyOn(Dialog, 'tipError').mockReturnValue(undefined)
  // Earlier tests leave events behind, so the count is taken relative to this one.
  const before = await DataStorageService.count('LiveEvent')
  const content = 'x'.repeat(1_000_000)
  for (let event = 0; event < 20; event++) broadcast('MonitorEvent', { type: 'Gift', data: { content } })
  await eventually(async () => expect(await DataStorageService.count('LiveEvent')).toBe(before + 4))
  // Comparing the whole list of calls proves that the user is told once, not for each of the
  // sixteen events that were dropped.
  expect(tip.mock.calls).toEqual([[translate('live.roomFloods')]])
})

test('of an address that leads to no page the user reads so', async () => {
  const tip = vi.spyOn(Dialog, 'tipError').mockReturnValue(undefined)
  const address = 'rtmp://push.example/live'
  await openRoom(address)
  // Looks at the last call only, so tips noted earlier on the same method do not matter.
  expect(tip).toHaveBeenLastCalledWith(translate('error.noWebAddress', { address }))
})

test('a server that no longer answers is told of while it should stop the live, and can itself be stopped', async () => {
  await live.talk('deaf')
  // Not awaited here: it settles only after the server has been stopped below, and waiting for it
  // now would hang the test.
  const stopping = live.stop()
  await eventually(() => expect(live.isSilent).toBe(true))
  expect(live.status).toBe('stopping')
  await servers.stop({ key })
  await stopping
  expect([live.status, live.isSilent]).toEqual(['stopped', false])
  await startServer()
  // Leaves the live running, which the next test needs.
  await live.start()
  await untilStatus('running')
})

test('a server that dies takes the live along, and says so', async () => {
  await live.talk('crash')
  await untilStatus('error')
  expect(live.statusMsg).toBe(translate('error.modelServiceNotRunning'))
  await startServer()
  // With the server back, the error gives way to "stopped" without another click.
  await untilStatus('stopped')
})

test('a start that the server refuses says why, and can be tried again', async () => {
  // This record stays enabled and would go along with every later start, so the test stands last.
  await know('refuse', { type: 'flowTalk', reply: 'No' })
  await live.start()
  // A refusal by the server does not reject as missing material does; start resolves, and the
  // reason is in statusMsg.
  expect([live.status, live.statusMsg]).toEqual(['error', 'No such voice'])
  await untilStatus('stopped')
})
