/*
 * Drives the cloud server's calls and the hub upload against a local site that plays the cloud,
 * then checks which requests arrived, in what order and with what body. `answers` maps a path to
 * the function that replies, and `site.asked` collects each request as path and body. Both are set
 * back before each test, so a test replaces just the replies it cares about. Tasks that were
 * bought stay stored from one test to the next, so tests use ids of their own unless they want a
 * task taken up again.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { AppConfig } from '../../contract/config'
import { EncodeUtil } from '../../service/encode'
import { eventually } from '../../test/eventually'
import { startSite } from '../../test/site'
import { CloudUploader } from './cloud-upload'
import { askAtOnce, heard, inRoot, serverInfo } from './fixture'
import { callFunction, cancelCalls } from './registry'

const site = await startSite()
AppConfig.apiBaseUrl = `${site.url}/api`
afterAll(site.stop)

askAtOnce()

const sound = inRoot('sound.wav')
writeFileSync(sound, 'recording')
writeFileSync(inRoot('made.wav'), 'made')
const packed = readFileSync(await EncodeUtil.fileXzipEncode(inRoot('made.wav')))

const { answers } = site
// The list is emptied in place because the site keeps adding to the same array. Just the paths
// named here get their usual reply back; one that a test adds beside them stays.
beforeEach(() => {
  site.asked.length = 0
  Object.assign(answers, {
    '/api/velmora/task/check': () => ({ uploadType: 'task' }),
    '/api/velmora/task/submit': () => ({ taskId: `task${site.asked.length}` }),
    '/api/velmora/task/query': () => ({ status: 'success', result: { url: `${site.url}/out/a.xzip` } }),
    '/api/member_data_hub/prepare': () => ({ exists: true, url: 'hub://known' }),
    '/out/a.xzip': (_body: any, _request: any, response: any) => void response.end(packed),
  })
})

const server = serverInfo('CloudVoice|1', { name: 'CloudVoice', type: 'cloud' })
/**
 * A failure becomes its text, so a test can compare it with `toBe` as it compares a result.
 */
const call = (id: string, name: string, data: object) =>
  callFunction(server, name, { id, param: {}, result: {}, ...data }).then(({ data }) => data.data, String)
/**
 * Just the last part of the path is kept, so the `submit` of a task and that of the hub look alike
 * here. Counting `submit` works while `prepare` answers `exists`, as then nothing is submitted to
 * the hub.
 */
const paths = () => site.asked.map(([path]) => path.split('/').at(-1))

test('a task is checked, gets its files, is paid for, followed, and its result unpacked', async () => {
  // One state for each query. The second `process` must not be told again, so four queries give
  // three `taskStatus` events.
  const states = ['queue', 'process', 'process', 'success']
  answers['/api/velmora/task/query'] = () => {
    const status = states.shift()
    return { status, result: status === 'success' ? { url: `${site.url}/out/a.xzip` } : {} }
  }
  // `text` holds a path on purpose: it is no file input, so it must reach the cloud as it is,
  // while `promptAudio` is exchanged for the hub's address.
  const { url } = await call('SoundClone_1', 'soundClone', { text: sound, promptAudio: sound, promptText: 'a' })
  expect(readFileSync(url, 'utf8')).toBe('made')
  expect(paths()).toEqual(['check', 'prepare', 'submit', 'query', 'query', 'query', 'query', 'a.xzip'])
  expect(site.asked[2][1]).toEqual({
    id: 'SoundClone_1',
    model: 'CloudVoice',
    version: '1',
    modelConfig: {
      type: 'soundClone',
      seed: 1,
      speed: 1,
      text: sound,
      promptAudio: 'hub://known',
      promptText: 'a',
      xzip: true,
    },
  })
  const told = heard.map(({ type, data }) => [type, data.status ?? data.result].filter(Boolean))
  // The submit is the third request after check and prepare, and the reply builds the id from the
  // count of requests so far.
  const result = { taskId: 'task3' }
  const [queued, works, done] = ['queue', 'process', 'success'].map(status => ['taskStatus', status])
  expect(told).toEqual([['taskResult', result], queued, ['taskRunning'], works, done])
})

test('a task that was paid for is not bought again, unless it failed in the cloud', async () => {
  // The same id and text give the same key, which is how the second call finds what the first has
  // bought.
  const speak = () => call('SoundTts_2', 'soundTts', { text: 'hello' })
  const failing = (result: object) => () => ({ status: 'fail', result })
  answers['/out/a.xzip'] = (_body, _request, response) => void response.writeHead(403).end()
  expect(await speak()).toContain('403')
  answers['/out/a.xzip'] = (_body, _request, response) => void response.end(packed)
  expect(await speak()).toHaveProperty('url')
  expect(paths().filter(path => path === 'submit')).toHaveLength(1)

  // This call takes up the bought task, hears that it failed and marks it so. The next one
  // therefore buys anew, which makes two submits in all, and fails with the bare status because
  // the result has no `msg`.
  answers['/api/velmora/task/query'] = failing({ msg: 'Too long' })
  expect(await speak()).toBe('Too long')
  answers['/api/velmora/task/query'] = failing({})
  expect(await speak()).toBe('fail')
  expect(paths().filter(path => path === 'submit')).toHaveLength(2)
})

test('the cloud task that the caller has noted is taken up, unless it failed', async () => {
  // Nothing is stored for this key, so the noted id is followed without a purchase. Once it has
  // failed it is stored as failed, and the second call no longer accepts the note but buys.
  const data = { id: 'VideoGenFlow_1', text: 'hello', param: {}, result: { speechTask: 'noted' } }
  const speak = () => callFunction(server, 'soundTts', data, { taskIdResultKey: 'speechTask' }).catch(String)
  const answer = answers['/api/velmora/task/query']
  answers['/api/velmora/task/query'] = () => ({ status: 'error' })
  expect(await speak()).toBe('error')
  expect(paths()).toEqual(['query'])
  expect(heard.findLast(({ type }) => type === 'taskResult')!.data.result).toEqual({ speechTask: 'noted' })
  answers['/api/velmora/task/query'] = answer
  expect(await speak()).toMatchObject({ code: 0 })
  expect(paths()).toContain('submit')
})

test('a cancelled task holds nobody up, and is taken up again where it stands', async () => {
  const speak = (id: string) => call(id, 'soundTts', { text: 'hello' })
  answers['/api/velmora/task/query'] = () => ({ status: 'process' })
  const first = speak('SoundTts_5')
  // By the first query the task is bought and stored; a cancel before that would leave nothing to
  // take up again.
  await eventually(() => expect(paths()).toContain('query'))
  await cancelCalls(server)
  expect(await first).toBe('Task cancelled')
  answers['/api/velmora/task/query'] = () => ({ status: 'success', result: { url: `${site.url}/out/a.xzip` } })
  // The other id goes first to show that the queue is free; then the cancelled one is finished
  // without a new purchase.
  for (const id of ['SoundTts_6', 'SoundTts_5']) expect(await speak(id)).toHaveProperty('url')

  // One that was cancelled while its files were on their way is not bought.
  answers['/api/velmora/task/check'] = async () => (await cancelCalls(server), {})
  // The cancel comes during the check, so the call stops just before its submit. The two submits
  // counted below belong to `SoundTts_5` and `SoundTts_6`.
  expect(await speak('SoundTts_7')).toBe('Task cancelled')
  expect(paths().filter(path => path === 'submit')).toHaveLength(2)
})

test.each<[string, string, object, string]>([
  ['no credit', '/api/velmora/task/check', { code: 5, msg: 'No credit' }, 'No credit'],
  ['a refused task', '/api/velmora/task/submit', { code: 6, msg: 'Closed' }, 'Closed'],
])('%s is told, and the next task is not held up', async (_what, path, answer, reason) => {
  const good = answers[path]
  answers[path] = () => answer
  // The reason serves as the text too, so each row has its own keys. With one text for both,
  // `SoundTts_4` of the second row would find the task of the first and never reach the submit.
  expect(await call('SoundTts_3', 'soundTts', { text: reason })).toBe(reason)
  answers[path] = good
  expect(await call('SoundTts_4', 'soundTts', { text: reason })).toHaveProperty('url')
})

/**
 * The keys are the storage types that `prepare` may name. The third part of the Kodo token is its
 * policy in base64url, whose `scope` names the bucket.
 */
const credentials = {
  QiniuKodo: { token: `ak:sign:${Buffer.from('{"scope":"hub"}').toString('base64url')}`, key: 'a.wav' },
  QcloudCos: {
    TmpSecretId: 'i',
    TmpSecretKey: 'k',
    SecurityToken: 't',
    StartTime: 1_700_000_000,
    ExpiredTime: 4_000_000_000,
  },
  AliyunOss: { accessKeyId: 'i', accessKeySecret: 'k', securityToken: 't' },
}

test.each(Object.entries(credentials))('a file goes to the hub over %s', async (type, config) => {
  const place = { endpoint: site.url, bucket: 'hub-1', region: 'ap-here' }
  const prepared = { type, uploadId: 'u1', path: 'a.wav', config: { ...config, ...place } }
  answers['/api/member_data_hub/prepare'] = () => prepared
  answers['/api/member_data_hub/submit'] = ({ uploadId }) => ({ url: `hub://${uploadId}` })
  // All three storages write the same name, so a file left by the row before would hide an upload
  // that never came.
  delete site.files['a.wav']
  expect(await CloudUploader.upload('task', sound)).toEqual({ success: true, exists: false, url: 'hub://u1' })
  expect(site.files['a.wav']).toBe('recording')
  expect(site.asked[0][1]).toEqual({ type: 'task', md5: EncodeUtil.md5('recording'), ext: 'wav', alive: 86400 })
})

test('files that the cloud does not take are refused before they are sent', async () => {
  await expect(CloudUploader.upload('task', sound, { allowExtensions: ['mp3', 'ogg'] })).rejects.toThrow(
    'file format not supported: .wav, expected mp3/ogg',
  )
  // No storage goes by this name, so the upload ends after `prepare`, with nothing sent.
  answers['/api/member_data_hub/prepare'] = () => ({ type: 'Tape' })
  await expect(CloudUploader.upload('task', sound)).rejects.toThrow('upload type not support')
})
