/*
 * Runs the cloud store, the task service and the task check against a local site that plays the
 * cloud. Both tests share that site, its record of requests and the stores, and they depend on
 * their order: the first releases the list of servers that the second then relies on.
 */
import '../../test/mapi'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { AppConfig } from '../../contract/config'
import { eventually } from '../../test/eventually'
import { startSite } from '../../test/site'
import '../../test/runner'
import { TaskCheck } from '../model/taskCheck'
import { TaskService } from '../task/service'
import { useServerCloudStore } from './cloud'
import { useServerStore } from './store'

const site = await startSite()
// Must be set before the cloud store is first used, because its refresh returns at once without a
// base address.
AppConfig.apiBaseUrl = `${site.url}/api`
afterAll(site.stop)
let cloudAnswers = () => {}
/**
 * Keeps the list of servers unanswered until the first test calls the resolver.
 */
const cloudIsSilent = new Promise<void>(resolve => (cloudAnswers = resolve))
Object.assign(site.answers, {
  '/api/server/all': async () => (
    await cloudIsSilent,
    {
      records: [{ name: 'CloudVoice', version: '1', title: { a: 1 }, functions: { soundTts: {} }, status: 'stopped' }],
    }
  ),
  '/api/velmora/task/check': () => ({}),
  '/api/velmora/task/submit': () => ({ taskId: 't1' }),
  '/api/velmora/task/query': () => ({ status: 'success', result: { url: `${site.url}/a.wav` } }),
  '/a.wav': (_body: any, _request: any, response: any) => void response.end('sound'),
})
const server = { serverName: 'CloudVoice', serverTitle: 'Voice', serverVersion: '1' }
const open = vi.fn(async () => {})

beforeAll(async () => {
  await useServerStore().waitReady()
  $mapi.user.open = open
})

test('while the cloud is silent only what needs it waits; then its model does a task like any other', async () => {
  const modelConfig = { type: 'SoundTts', text: 'hello', ttsParam: { speaker: 'ada' } }
  const id = await TaskService.submit({ biz: 'SoundGenerate', ...server, modelConfig })
  // Submitting has returned although the list is still empty, so it did not wait for the cloud.
  expect(useServerCloudStore().records).toEqual([])
  cloudAnswers()
  await useServerCloudStore().waitReady()
  // The site sent an object as title and "stopped" as status; the store falls back to the name and
  // sets its own status.
  expect(useServerCloudStore().records).toMatchObject([
    {
      key: 'CloudVoice|1',
      title: 'CloudVoice',
      status: 'running',
      type: 'cloud',
      runtime: { functions: ['soundTts'] },
    },
  ])
  await eventually(async () => expect(await TaskService.get(id)).toMatchObject({ status: 'success' }))
  expect((await TaskService.get(id))!.result.url).toContain('/hub/')
  const [, sent] = site.asked.find(([path]) => path.endsWith('submit'))!
  // The form's type "SoundTts" goes out as "tts", and the speaker moves up from its nested
  // parameters.
  expect(sent).toMatchObject({ model: 'CloudVoice', modelConfig: { type: 'tts', text: 'hello', speaker: 'ada' } })
})

test('before a task is written the cloud is asked; who is not signed in is led to the account', async () => {
  const asked = () => site.asked.filter(([path]) => path.endsWith('check')).length
  const before = asked()
  expect(await TaskCheck.checkForTask(server)).toBe(false)
  // The account page opened once, and no check was sent to the cloud.
  expect([open.mock.calls.length, asked()]).toEqual([1, before])

  await $mapi.user.save({ apiToken: 'secret', user: { id: 1 } })
  expect(await TaskCheck.checkForTask(server)).toBe(true)
  // From here the signed-in account is refused by the cloud itself, which must not open the
  // account page again.
  site.answers['/api/velmora/task/check'] = () => ({ code: 4, msg: 'No credit' })
  expect(await TaskCheck.checkForTask(server)).toBe(false)
  expect(open).toHaveBeenCalledTimes(1)
})
