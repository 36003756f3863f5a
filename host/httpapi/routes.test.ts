/*
 * Drives the API through post and checks both the answers and what they leave behind, namely
 * stored server records and rows in data_task. On success post yields the answer's data; on
 * failure it yields one string of HTTP status and message, which is why expected failures begin
 * with 400 or 500. Packages, workflows and logs are real files that write puts below
 * appEnv.userData. Server records are emptied before each test, but files and task rows are not
 * reset here, so a new test should choose names and ids that do not collide with those of others.
 */
import { post } from './client.fixture'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { db } from '../db'
import { appEnv } from '../env'
import { listRecords } from '../server/records'
import { storage } from '../storage'

// Leftover records would change later answers: after the test that installs twenty versions of
// voice, the bare name would be refused as ambiguous.
beforeEach(() => storage.set('server', 'records', []))

/** Writes files into the test's folder; objects become JSON. */
function write(files: Record<string, unknown>) {
  // Strings are written as they are, which lets a test store broken JSON such as a lone brace.
  for (const [name, content] of Object.entries(files)) {
    const path = join(appEnv.userData, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content))
  }
}

/**
 * Answers what the route answers, the stored record or the text of a failure, so callers can check
 * either outcome.
 */
async function install(name: string, config: string | object) {
  write({ [`${name}/config.json`]: config })
  return post('server/install', { path: join(appEnv.userData, name) })
}

const voice = { name: 'voice', version: '1.0', entry: '__ZiruVizuva__', functions: ['soundTts'] }

test('a package is installed where it lies, seen, set up and removed', async () => {
  const record = await install('voice', { ...voice, setting: { speed: 1, tone: 'low' } })
  expect(record).toMatchObject({
    key: 'voice|1.0',
    title: 'voice',
    type: 'localDir',
    autoStart: true,
    localPath: join(appEnv.userData, 'voice'),
  })
  const summary = { id: 'voice|1.0', name: 'voice', version: '1.0', title: 'voice' }
  const functions = [{ name: 'soundTts', args: ['text'], param: [] }]
  expect(await post('server/list')).toEqual([{ ...summary, functions }])
  expect(await post('model/info', { server: 'voice' })).toMatchObject({ ...summary, config: { autoStart: true } })

  // Only speed is sent, yet tone is answered too: a change is merged into the stored settings and
  // does not replace them.
  expect(await post('server/setting', { server: 'voice', setting: { speed: 2 } })).toEqual({ speed: 2, tone: 'low' })
  // Installing again under the same key, with a byte order mark before the JSON. The title comes
  // from the new config, the user's speed 2 beats the package's 1, tone stays although the package
  // no longer has it, and pitch 3 is added.
  await install('voice', `\uFEFF${JSON.stringify({ ...voice, title: 'Voice', setting: { speed: 1, pitch: 3 } })}`)
  expect(await listRecords()).toMatchObject([{ title: 'Voice', setting: { speed: 2, tone: 'low', pitch: 3 } }])

  expect(await post('server/remove', { server: 'voice' })).toEqual({ removed: 1 })
  // Removing what is no longer there succeeds with a count of 0 instead of being refused.
  expect(await post('server/remove', { server: 'voice' })).toEqual({ removed: 0 })
  expect(await listRecords()).toEqual([])
})

test('a model tells the parameters of its functions, and its general models', async () => {
  // Relative paths resolve against the working directory, so the tests must start from the project
  // root. The name comes from the install answer, not from the folder.
  const told = async (path: string) => {
    const { name } = await post('server/install', { path: resolve(path) })
    return post('model/info', { server: name })
  }
  const { functions } = await told('examples/espeak')
  const [speaker, speed] = functions[0].param
  expect(speaker).toMatchObject({ name: 'speaker', default: 'Andy', options: [{ value: 'Andy' }, { value: 'Annie' }] })
  expect(speed).toMatchObject({ name: 'speed', default: 1, min: 0.5, max: 2 })
  const result = [{ name: 'text', title: 'Text', type: 'string', description: '' }]
  expect((await told('test/packages/nine')).general).toMatchObject([
    { name: 'describe', param: [{ name: 'scene' }], result },
  ])
})

test('changes that arrive at the same moment all stay', async () => {
  const numbers = Array.from({ length: 20 }, (_, number) => number)
  // The folders are voice0 to voice19, but every package is named voice, so the keys run from
  // voice|0 to voice|19. A save that worked from an outdated list would drop some of them.
  await Promise.all(numbers.map(version => install(`voice${version}`, { ...voice, version: `${version}` })))
  expect((await listRecords()).length).toBe(20)
  // All twenty requests change the same record, each adding a key of its own; they all survive
  // only if every change builds on the one before it.
  await Promise.all(numbers.map(n => post('server/setting', { server: 'voice|7', setting: { [`key${n}`]: n } })))
  const changed = (await listRecords()).find(({ version }) => version === '7')
  expect(Object.keys(changed!.setting).length).toBe(20)
})

test('what cannot be done is refused with the reason', async () => {
  await install('one', { ...voice, name: 'one' })
  await install('two', { ...voice, name: 'two' })
  // A second version of the same name makes the bare reference "two" ambiguous. The folder name
  // plays no part in this.
  await install('two-newer', { ...voice, name: 'two', version: '2.0' })
  write({ 'broken/config.json': '{', 'bare/config.json': {}, 'flow/config.json': { ...voice, type: 'comfyui' } })
  // The folder w1 exists but holds no meta.json, so the install of flow gets past config.json and
  // fails at the workflow.
  write({ 'flow/workflows/w1/other.json': {}, 'cloudy/config.json': { ...voice, name: 'CloudVoice' } })
  const several = 'Multiple versions found for "two" (1.0, 2.0), please specify version'
  const folder = (name: string) => ({ path: join(appEnv.userData, name) })
  // A string is the whole message after the status 400, while a pattern is matched against status
  // and message together. "|1.0" has a version but no name, and "constructor" is inherited by
  // ordinary objects, so it shows that functions are looked up among own keys only.
  const cases: [string, object, string | RegExp][] = [
    ['server/call', {}, 'Missing server'],
    ['server/call', { server: '|1.0', function: 'soundTts' }, 'Missing server'],
    ['server/call', { server: 'one' }, 'Missing function'],
    ['server/call', { server: 'one', function: 'live' }, 'Unknown function: live'],
    ['server/call', { server: 'one', function: 'constructor' }, 'Unknown function: constructor'],
    ['server/call', { server: 'one|2', function: 'soundTts' }, 'Error: Server not found: one|2'],
    ['server/call', { server: '../one', function: 'soundTts' }, 'Error: Server not found: ../one'],
    ['server/call', { server: 'two', function: 'soundTts' }, `Error: ${several}`],
    ['server/remove', { server: 'two' }, several],
    ['server/query', {}, 'Missing taskId'],
    ['server/setting', { server: 'one', setting: 'x' }, 'Missing setting object'],
    ['server/workflows', { server: 'one' }, 'Server is not a ComfyUI model'],
    ['server/install', { path: {} }, 'Missing path'],
    ['server/install', folder('nowhere'), /^400 Error: cannot read config.json: ENOENT/],
    ['server/install', folder('broken'), /^400 Error: invalid config.json: /],
    ['server/install', folder('bare'), 'Error: config.json missing name/version'],
    ['server/install', folder('cloudy'), /config.json：名称或版本 “CloudVoice” 不可用/],
    ['server/install', folder('flow'), /^400 Error: invalid meta.json: workflows\/w1\/meta.json \(ENOENT/],
  ]
  for (const [path, body, reason] of cases) {
    const answer = await post(path, body)
    const expected = typeof reason === 'string' ? `400 ${reason}` : expect.stringMatching(reason)
    // Path and body are compared with themselves so that a failing case shows in the report which
    // request it was.
    expect([path, body, answer]).toEqual([path, body, expected])
  }
  // The refused calls to "one" must leave no row behind: submitCall checks the function name
  // before it inserts the task.
  expect(db.select('SELECT id FROM data_task WHERE serverName = ?', ['one'])).toEqual([])
})

test('a change that cannot be saved is no success', async () => {
  const stored = join(appEnv.dataRoot, 'storage/server.json')
  rmSync(stored)
  // A folder where the storage file belongs makes saving the records fail.
  mkdirSync(stored)
  const answer = await install('voice', voice)
  // Cleared before the expectation, so that a failure there does not leave the folder in the way
  // of later tests.
  rmSync(stored, { recursive: true })
  expect(answer).toMatch(/^500 Internal error: Error: /)
})

test('a call becomes a task row in the form that its runner reads', async () => {
  await install('voice', voice)
  // The first workflow lies inside the package. The second lies beside it, exactly where
  // "../../secret" leads from voice/workflows; the last case names it and must still become a
  // GeneralComfyUI task, not one for asr.
  const workflow = { 'voice/workflows/w1/meta.json': { biz: 'textToImage' }, 'secret/meta.json': { biz: 'asr' } }
  write(workflow)
  const server = { serverName: 'voice', serverTitle: 'voice', serverVersion: '1.0', serverKey: 'voice|1.0' }
  const speed = { speed: 2 }
  // Each case holds the function, the param sent and the part of the row that must match. In the
  // first, the title is the text cut to 20 characters, so "more" is gone. In the last, seed from
  // beside param and speed from within it end up in one object.
  const cases: [string, object, object][] = [
    [
      'soundTts',
      { text: '一二三四五六七八九十一二三四五六七八九十more', param: speed },
      {
        biz: 'SoundGenerate',
        title: '一二三四五六七八九十一二三四五六七八九十',
        param: {},
        modelConfig: { type: 'SoundTts', ttsServerKey: 'voice|1.0', ttsParam: speed },
      },
    ],
    ['soundTts', {}, { title: 'TTS任务', modelConfig: { text: '', ttsParam: {} } }],
    [
      'soundClone',
      { text: 'a', promptAudio: '/p.wav', promptText: 'p', param: speed },
      { title: 'a', modelConfig: { type: 'SoundClone', cloneParam: speed, promptUrl: '/p.wav', promptText: 'p' } },
    ],
    [
      'videoGen',
      { video: '/v.mp4', audio: '/a.wav', param: speed },
      {
        title: 'AI数字人视频',
        param: speed,
        modelConfig: { soundType: 'soundCustom', soundCustomFile: '/a.wav', videoTemplateUrl: '/v.mp4' },
      },
    ],
    ['asr', { audio: '/a.wav' }, { biz: 'SoundAsr', modelConfig: { audio: '/a.wav' } }],
    [
      'imageToVideo',
      { prompt: 'cat', param: speed },
      {
        title: 'cat',
        modelConfig: { images: [], prompt: 'cat', imageToVideo: { ...server, type: 'ImageToVideo', param: speed } },
      },
    ],
    [
      'general',
      { generalName: 'g', prompt: 'cat', param: speed },
      { title: 'cat', modelConfig: { funcName: 'g', param: { prompt: 'cat', speed: 2, param: speed }, resultDef: [] } },
    ],
    ['general', { generalName: 'g', param: { prompt: 'cat' } }, { title: 'cat' }],
    [
      'comfyui',
      { comfyuiName: 'w1', param: { prompt: 'cat' } },
      {
        biz: 'TextToImage',
        title: 'cat',
        modelConfig: { prompt: 'cat', textToImage: { param: { prompt: 'cat', comfyuiName: 'w1' } } },
      },
    ],
    [
      'comfyui',
      { comfyuiName: '../../secret', seed: 1, param: speed },
      {
        biz: 'GeneralComfyUI',
        title: 'ComfyUI 工作流任务',
        param: speed,
        modelConfig: { type: 'GeneralComfyUI', param: { comfyuiName: '../../secret', seed: 1, speed: 2 } },
      },
    ],
  ]
  for (const [name, param, expected] of cases) {
    const { taskId } = await post('server/call', { server: 'voice', function: name, param })
    const row = db.first('SELECT * FROM data_task WHERE id = ?', [taskId])!
    // Both columns hold JSON text and are parsed for the comparison; result stays raw and is
    // compared as the text '{}'.
    const read = { ...row, param: JSON.parse(row.param), modelConfig: JSON.parse(row.modelConfig) }
    const queued = { status: 'queue', type: 1, serverName: 'voice', serverVersion: '1.0', result: '{}' }
    expect(read).toMatchObject({ ...queued, ...expected })
  }
})

test('a query tells how the task ended', async () => {
  // Puts rows straight into the table in the state in which a task may end, so no runner is
  // needed.
  const add = (status: string, statusMsg: string | null, jobResult = '{}') =>
    db.insert('INSERT INTO data_task (status, statusMsg, jobResult) VALUES (?, ?, ?)', [status, statusMsg, jobResult])
  const paused = add('pause', null, '{"step":"Confirm"}')
  // An unknown or failed task is a normal answer with status error, not a refusal. The paused job
  // has no entry under its step Confirm, so its answer carries no data.
  const cases: [number, object][] = [
    [987654, { status: 'error', error: 'Task not found' }],
    [add('fail', 'server not found'), { status: 'error', error: 'server not found' }],
    [paused, { status: 'pause', taskId: String(paused), step: 'Confirm', statusMsg: 'Task paused' }],
  ]
  for (const [taskId, answer] of cases) expect(await post('server/query', { taskId })).toEqual(answer)
})

test('200 queries that wait at once are all answered', async () => {
  // Success without a result counts as unfinished in taskEnd, so the queries for this task keep
  // waiting.
  const id = db.insert(`INSERT INTO data_task (status) VALUES ('success')`)
  const answers = Promise.all(Array.from({ length: 200 }, () => post('server/query', { taskId: id })))
  // This round trip gives the queries time to start waiting, and shows that another request is
  // answered meanwhile.
  await post('server/list')
  db.update(`UPDATE data_task SET result = '{"url":"a.wav"}' WHERE id = ?`, [id])
  // The inner data is the parsed result column; the outer one is the run around it, with its type,
  // start and end.
  const files = (await answers).map(answer => answer.result.data.data.url)
  expect(files).toEqual(Array(200).fill('a.wav'))
})

test('the newest log of exactly that version is answered, its end only', async () => {
  await install('voice', voice)
  expect(await post('server/log', { server: 'voice' })).toEqual({ file: null, content: '' })
  // All three are written at the same moment, so the date in the name decides which is newest. The
  // third has the latest date but belongs to version 1.0_a and must be passed over.
  write({
    'data/logs/voice_1.0_20260101_5.log': 'old',
    'data/logs/voice_1.0_20260102_5.log': '语'.repeat(200_000) + 'end',
    'data/logs/voice_1.0_a_20260103_5.log': 'of version 1.0_a',
  })
  const { file, content } = await post('server/log', { server: 'voice' })
  expect(file).toBe('voice_1.0_20260102_5.log')
  // The log keeps 100 * 1024 = 102400 characters; "end" takes three of them, which leaves 102397.
  expect(content).toBe('语'.repeat(102_397) + 'end')
})

test('the workflows of a ComfyUI package are listed; an unreadable one is left out', async () => {
  write({
    'flow2/workflows/w1/meta.json': { biz: 'general', title: 'One' },
    'flow2/workflows/w1/workflow.user.json': {},
  })
  await install('flow2', { ...voice, name: 'flow2', type: 'comfyui' })
  // Broken only after the install, which would otherwise refuse the package because of it.
  write({ 'flow2/workflows/w2/meta.json': '{' })
  // The description and param missing from meta.json are answered as an empty text and an empty
  // list, and workflow.user.json shows as hasUserConfig.
  const workflow = { key: 'w1', title: 'One', description: '', param: [], biz: 'general', hasUserConfig: true }
  expect(await post('server/workflows', { server: 'flow2' })).toEqual({ workflows: [workflow] })
})
