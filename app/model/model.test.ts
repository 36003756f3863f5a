/*
 * Runs tasks from submission to their final row against a test server whose answers each test can
 * set, and reads status, result and message from that row. The sound file and the answers are
 * shared state, put back before each test, while the tests that change `hubRoot` set it again
 * themselves. Several tests let a task fail, change the answers and retry it: an error in the new
 * answers then shows whether the server was asked a second time. The tests near the end call the
 * speech function directly, to see when an earlier recording may be used again.
 */
import { dataRoot } from '../../test/mapi'
import { addNine, setAnswers } from '../../test/nine'
import '../../test/runner'
import { cpSync, existsSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { serve } from '../../test/serve'
import { translate } from '../lang'
import { useServerStore } from '../server/store'
import { TaskService, type NewTask } from '../task/service'
import { useTaskStore } from '../task/store'
import { waitTaskResult } from '../task/wait'
import { soundGenerateCall } from './call'
import { neededServer } from './server'

const server = { serverName: 'nine', serverTitle: 'Nine', serverVersion: '1.0.0' }
/**
 * The server's answers point to this file, and it also serves as input audio and as the avatar's
 * clip. Being a plain file, it makes any folder below its path impossible, which is how saving is
 * made to fail.
 */
const sound = join(dataRoot, 'sound.wav')
/**
 * What the `asr` answer below must become: the null entry is dropped, the string '0' is the number
 * 0, and 899.6 becomes 900.
 */
const words = [{ start: 0, end: 900, text: 'a' }]
/**
 * By default `soundClone` answers an error and `videoGen` a file that is not there, so a test that
 * needs a finished video has to set an answer of its own.
 */
const answers = {
  soundTts: { url: sound },
  soundClone: { error: 'no voice' },
  asr: { records: [null, { start: '0', end: 899.6, text: 'a' }] },
  videoGen: { url: '/gone.mp4' },
  textToImage: { url: sound },
  imageToVideo: { url: sound },
  look: { text: 'sound.wav', url: sound, End: true },
  general: { text: 'sound.wav', url: sound, End: true },
}

beforeAll(() => addNine())

beforeEach(async () => {
  writeFileSync(sound, 'sound')
  await setAnswers(answers)
})

/**
 * The task's own fields come last, so a case can name another server and still inherit the
 * version.
 */
const run = async (task: NewTask) => ended(await TaskService.submit({ ...server, ...task }))

async function ended(id: number) {
  // The wait gives back a function that has to be called and awaited as well. Failed tasks come
  // through here too, since tests read their `statusMsg`.
  await (
    await waitTaskResult(id)
  )()
  return (await TaskService.get(id))!
}

/**
 * Matches the kept copy by its folder; the server's own path in `sound` must not pass for it.
 */
const url = { url: expect.stringContaining('/hub/') }

// The two cases of `look` differ in `resultDef`. Without it the `url` is saved to the hub; with a
// definition that names only `other`, the `url` stays the server's path. The text 'sound.wav'
// stays as it is in both, though it looks like a file name.
test.each<[string, Partial<NewTask>, result: object]>([
  ['SoundGenerate', { modelConfig: { type: 'SoundTts', text: 'a' } }, url],
  ['SoundAsr', { modelConfig: { audio: sound } }, { records: words }],
  ['GeneralModel', { modelConfig: { funcName: 'look' } }, { text: 'sound.wav', ...url }],
  [
    'GeneralModel',
    { modelConfig: { funcName: 'look', resultDef: [{ name: 'other', type: 'file' }] } },
    { text: 'sound.wav', url: sound },
  ],
  ['GeneralComfyUI', { modelConfig: {} }, { text: 'sound.wav', ...url }],
  ['TextToImage', { modelConfig: { prompt: 'a cat', textToImage: server } }, url],
  ['ImageToVideo', { modelConfig: { images: [], prompt: 'it jumps', imageToVideo: server } }, url],
])('%s keeps what the server has made', async (biz, task, result) => {
  expect(await run({ biz, ...task })).toMatchObject({ status: 'success', result })
})

test('all files of a general task go with it, wherever the server has put them', async () => {
  await setAnswers({ look: { files: [sound], more: { cover: sound }, End: true } })
  const task = await run({ biz: 'GeneralModel', modelConfig: { funcName: 'look' } })
  const files = [task.result.files[0], task.result.more.cover]
  expect(files.map(existsSync)).toEqual([true, true])
  // The cleaner walks the row's result at every depth, so the copy in the list and the one nested
  // under `more` both have to go.
  await TaskService.delete(task)
  expect(files.map(existsSync)).toEqual([false, false])
})

/**
 * One file is both speech and clip: the clip has to exist here, not to be playable.
 */
const avatar = { soundType: 'soundCustom', soundCustomFile: sound, videoTemplateUrl: sound }

// The reasons arise at three stages: in the server's answer, while the answered file is being
// saved, and before any call. The last task can do without a `modelConfig` because the server is
// looked up before the inputs are read.
test.each<[string, NewTask, message: string]>([
  ['the server says why', { biz: 'SoundGenerate', modelConfig: { type: 'SoundClone', text: 'a' } }, 'no voice'],
  ['the server made no file', { biz: 'VideoGen', modelConfig: avatar }, '文件未找到'],
  ['the server has gone', { biz: 'SoundGenerate', serverName: 'other' }, '未找到模型服务'],
])('a task fails with a reason when %s', async (_, task, message) => {
  expect(await run(task)).toMatchObject({ status: 'fail', statusMsg: expect.stringContaining(message) })
})

test('an avatar speaks only with a sound file that its server knows', async () => {
  const speak = async (modelConfig: object) =>
    (await run({ biz: 'VideoGen', modelConfig: { ...avatar, ...modelConfig } })).statusMsg
  expect(await speak({ soundType: 'soundGenerate', soundGenerateId: 99 })).toBe(translate('error.audioFileNotExists'))
  // The format is read from the path in lower case, not from the query: this address counts as
  // .mp4, and the .mp3 behind the question mark does not help it.
  expect(await speak({ soundType: 'soundCustom', soundCustomFile: '/a.MP4?b=c.mp3' })).toBe(
    'Error: audio format not supported: .mp4, expected wav/mp3/flac/ogg/aac/m4a/wma',
  )
})

test('a video that waits for its server keeps its speech, although the user has deleted that', async () => {
  const speech = await run({ biz: 'SoundGenerate', modelConfig: { type: 'SoundTts', text: 'a' } })
  const spoken = { soundType: 'soundGenerate', soundGenerateId: speech.id, soundGenerateUrl: speech.result.url }
  const video = { ...server, biz: 'VideoGen', modelConfig: { ...avatar, ...spoken } }
  // With the default answer the video would fail for its own missing file, whatever became of the
  // speech.
  await setAnswers({ videoGen: { url: sound } })
  // The callback deletes the speech while the video's config still names its id and its address.
  const id = await TaskService.submit(video, () => TaskService.delete(speech))
  expect(await ended(id)).toMatchObject({ status: 'success' })
})

test('what a server has made before the application ended is kept, whatever became of the server', async () => {
  // The row keeps the whole answer, so the file's address lies two levels down, at
  // `jobResult.data.data.url`.
  const answer = { code: 0, msg: 'ok', data: { type: 'success', data: { url: sound } } }
  const id = await $mapi.db.insert(
    `INSERT INTO data_task (biz, status, serverName, serverVersion, jobResult) VALUES ('VideoGen', 'running', 'gone', '1', ?)`,
    [JSON.stringify(answer)],
  )
  // No server is called 'gone', so the restored task can succeed only by going straight to saving
  // the answer in its row.
  await TaskService.restoreForTask('VideoGen')
  expect(await ended(id)).toMatchObject({ status: 'success', result: url })
})

test('a video that failed is tried again with the speech that is there', async () => {
  const soundGenerate = { type: 'SoundTts', ...server }
  const failed = await run({ biz: 'VideoGenFlow', modelConfig: { soundGenerate, text: 'a', videoTemplateUrl: sound } })
  expect(failed).toMatchObject({ status: 'fail', jobResult: { step: 'VideoGen' } })
  // Speech now answers an error, so the retry succeeds only if it starts at the failed step and
  // takes the speech from `jobResult`.
  await setAnswers({ soundTts: { error: 'gone' }, videoGen: { url: sound } })
  await TaskService.retry(failed)
  const { result } = await ended(failed.id)
  expect(result).toMatchObject({ ...url, urlSound: failed.jobResult.SoundGenerate.url })
})

test.each<[string, object]>([
  ['VideoGen', avatar],
  ['VideoGenFlow', { ...avatar, soundGenerate: { type: 'SoundTts', ...server }, text: 'a' }],
  ['TextToVideo', { prompt: 'a', textToVideo: server }],
])('%s saves later what could not be saved when it was made', async (biz, modelConfig) => {
  const film = { url: sound }
  await setAnswers({ soundTts: film, videoGen: film, textToVideo: film })
  // A path below a plain file cannot become a folder, so saving to the hub fails although the
  // server has answered.
  await $mapi.config.set('hubRoot', join(sound, 'no folder'))
  const failed = await run({ biz, modelConfig })
  expect(failed.status).toBe('fail')
  // The answers are emptied before the retry, so that success has to come from what the row has
  // kept.
  await setAnswers({})
  await $mapi.config.set('hubRoot', '')
  await TaskService.retry(failed)
  const { status, result } = await ended(failed.id)
  expect({ status, result }).toMatchObject({ status: 'success', result: url })
})

test('a result on the web is fetched until it is there, and its model is not asked again for that', async () => {
  /** How each address answers one request after the other; the last one stays. */
  const answers: Record<string, number[]> = {
    '/soon-gone.wav': [200, 403],
    '/shaky.wav': [503, 200],
    '/lost.wav': [503],
  }
  // While more than one status is left, the first is taken away: '/shaky.wav' answers 503 once and
  // 200 from then on. The body is the path, so a saved file tells where it came from.
  const web = await serve(({ url }, response) => {
    const [status] = answers[url!].length > 1 ? answers[url!].splice(0, 1) : answers[url!]
    response.writeHead(status).end(url)
  })
  onTestFinished(web.stop)
  const url = Object.keys(answers).map(path => web.url + path)
  // `page` is not among the definitions below, so it must stay a plain address even though that
  // address cannot be fetched at first.
  await setAnswers({ look: { url, page: url[2], End: true } })
  const modelConfig = { funcName: 'look', resultDef: [{ name: 'url', type: 'files' }] }
  const failed = await run({ biz: 'GeneralModel', modelConfig })
  expect(failed).toMatchObject({ status: 'fail', statusMsg: expect.stringContaining(url[2]) })
  // However long others keep the model busy.
  expect(await neededServer(failed.id)).toBeUndefined()

  await setAnswers({ look: { error: 'asked again' } })
  answers['/lost.wav'] = [200]
  await TaskService.retry(failed)
  const { status, result } = await ended(failed.id)
  expect([status, result.page]).toEqual(['success', url[2]])
  // '/soon-gone.wav' answers 403 after its first request, so its content can only be the copy from
  // the failed run. The files keep the order of their addresses.
  expect(result.url.map((file: string) => readFileSync(file, 'utf8'))).toEqual(Object.keys(answers))
})

test('who cancels while a result is fetched need not wait for a server that has fallen silent', async () => {
  const requests: ServerResponse[] = []
  const web = await serve((_, response) => void requests.push(response))
  onTestFinished(web.stop)
  await setAnswers({ look: { url: web.url, End: true } })
  const modelConfig = { funcName: 'look', resultDef: [{ name: 'url', type: 'file' }] }
  const id = await TaskService.submit({ ...server, biz: 'GeneralModel', modelConfig })
  // The cancel has to fall into the fetching, so it waits until the request has arrived. Nothing
  // answers that request before the task has ended.
  await eventually(() => expect(requests).toHaveLength(1))
  useTaskStore().requestCancel('GeneralModel', id)
  expect(await ended(id)).toMatchObject({ status: 'fail', statusMsg: translate('task.cancelled') })
  requests[0].end()
})

test('speech that its model has left on the web is made anew', async () => {
  // The server answers, but the file cannot be fetched. The retry succeeds only by asking for a
  // new one, as the address in the row is no better than before.
  await setAnswers({ soundTts: { url: 'http://127.0.0.1/a.wav' } })
  const failed = await run({ biz: 'SoundGenerate', modelConfig: { type: 'SoundTts', text: 'a' } })
  await setAnswers(answers)
  await TaskService.retry(failed)
  expect(await ended(failed.id)).toMatchObject({ status: 'success', result: url })
})

test('what could not be saved is made anew once its model has written another file over it', async () => {
  await $mapi.config.set('hubRoot', join(sound, 'no folder'))
  const failed = await run({ biz: 'SoundGenerate', modelConfig: { type: 'SoundTts', text: 'a' } })
  await $mapi.config.set('hubRoot', '')
  expect(failed.jobResult.data.data.url).toBe(sound)
  // The file's time of change is set one second past the end of the failed run, so it counts as
  // written after the answer that names it.
  utimesSync(sound, new Date(), new Date(failed.endTime! + 1000))
  await setAnswers({ soundTts: { error: 'asked again' } })
  await TaskService.retry(failed)
  expect((await ended(failed.id)).statusMsg).toContain('asked again')
})

test.each([
  ['an avatar that was deleted meanwhile', 1, 'error.avatarGone'],
  ['a video that was never there', undefined, 'error.fileGone'],
] as const)('nothing is spoken for %s', async (_what, videoTemplateId, reason) => {
  const avatar = { videoTemplateId, videoTemplateUrl: '/gone.mp4' }
  const modelConfig = { soundGenerate: { type: 'SoundTts', ...server }, text: 'a', ...avatar }
  const { statusMsg, jobResult } = await run({ biz: 'VideoGenFlow', modelConfig })
  // The missing clip must be noticed before the speech step, hence the undefined address.
  expect([statusMsg, jobResult.SoundGenerate.url]).toEqual([translate(reason, { path: '/gone.mp4' }), undefined])
})

test('a text that was spoken before is not spoken again, though its model overwrites the file', async () => {
  const form = { type: 'SoundTts', ...server } as const
  const speak = async (text: string) => {
    const { url } = await soundGenerateCall('LongTextTts', 1, form, {}, text)
    return [readFileSync(url, 'utf8'), url]
  }
  const [first, copy] = await speak('ten apples')
  writeFileSync(sound, 'other')
  // The address must not be the server's own file, which the next call would overwrite.
  expect(await speak('ten pears')).toEqual(['other', expect.not.stringContaining(sound)])
  // The file at `sound` says 'other' by now, so the first content under the first address proves
  // that the copy was used again.
  expect(await speak('ten apples')).toEqual([first, copy])
  // With other settings the model may speak otherwise.
  await setAnswers({ ...answers, asr: {} })
  expect(await speak('ten apples')).toEqual(['other', expect.anything()])
  // The first settings are back and the first copy would fit again, but its file is deleted next,
  // so the text has to be spoken anew.
  await setAnswers(answers)
  await $mapi.file.deletes(copy)
  expect(await speak('ten apples')).toEqual(['other', expect.anything()])
})

test('a text is spoken anew once its package begins with other settings', async () => {
  const folder = join(dataRoot, 'model', 'own')
  cpSync('test/packages/nine', folder, { recursive: true })
  const path = join(folder, 'config.json')
  const config = JSON.parse(readFileSync(path, 'utf8'))
  const speak = async (voice: string) => {
    const url = join(dataRoot, `${voice}.wav`)
    writeFileSync(url, voice)
    // Name, version, form and text are equal in both calls; only this default tells the voices
    // apart.
    const settings = [{ name: 'soundTts', defaultValue: { url } }]
    writeFileSync(path, JSON.stringify({ ...config, name: 'own', settings }))
    await useServerStore().refresh()
    const form = { type: 'SoundTts', ...server, serverName: 'own' } as const
    return readFileSync((await soundGenerateCall('LongTextTts', 1, form, {}, 'hello')).url, 'utf8')
  }
  expect([await speak('low'), await speak('high')]).toEqual(['low', 'high'])
})

test('what was spoken is kept, though the page process ends meanwhile', async () => {
  const { copy } = $mapi.file
  // The replacement puts the real function back before it throws, so just one copy fails. 'ten
  // plums' is spoken in no other test, so no earlier recording can answer for it.
  $mapi.file.copy = async () => {
    $mapi.file.copy = copy
    throw new Error('The page process has ended')
  }
  const { url } = await soundGenerateCall('LongTextTts', 1, { type: 'SoundTts', ...server }, {}, 'ten plums')
  expect(readFileSync(url, 'utf8')).toBe('sound')
})

const recording = join(dataRoot, 'recording.wav')

test.each([
  ['soundClone', { type: 'SoundClone', promptUrl: recording }],
  ['soundTts', { type: 'SoundTts', ttsParam: { mood: recording } }],
] as const)('what %s speaks is like the recording as it is now', async (functionName, form) => {
  const speak = async (person: string) => {
    // Path, text and form stay the same and only the content changes. If the path alone counted,
    // the second call would give 'as Ann' again.
    writeFileSync(recording, person)
    writeFileSync(sound, `as ${person}`)
    const { url } = await soundGenerateCall('LongTextTts', 1, { ...server, ...form }, {}, 'hello')
    return readFileSync(url, 'utf8')
  }
  await setAnswers({ [functionName]: { url: sound } })
  // The calls run one after the other, so the first speech is read before the second overwrites
  // the files.
  expect([await speak('Ann'), await speak('Bob')]).toEqual(['as Ann', 'as Bob'])
})
