/** What is spoken, listened to. The model speaks a tone, as long as its text. */
import '../../test/mapi'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { beatsOf, describeMedia, numbersOf, openClips, sentencesIn } from '../../test/clips'
import { addPackage } from '../../test/nine'
import { kinds } from '../start/kinds'
import { translate } from '../lang'
import { parseSrt } from '../lib/srt'
import type { Runner } from '../task/defineRunner'
import type { TaskRecord } from '../task/row'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'
import type { SpokenText } from './speak'
import type { QuickCutRecord } from '../../pages/Apps/VideoQuickCut/runner'

const { clip, folder, remove } = openClips()
const studio = { serverName: 'studio', serverTitle: 'Studio', serverVersion: '1.0.0' }
const soundGenerate = { type: 'SoundTts', ...studio }

beforeAll(async () => {
  kinds.forEach(kind => useTaskStore().register(kind.biz, kind))
  await addPackage('studio')
})
afterAll(remove)

const runnerOf = (biz: string) => kinds.find(kind => kind.biz === biz) as Runner

/**
 * Runs a task to its end and answers the fields of its result, its message and its stored record.
 * The record is read after the result has come, so it shows what the last step wrote. A failed
 * task does not throw here: tests find the reason in `msg`. With a `taskId` in `ask` the tests go
 * on with a task that exists already.
 */
async function make(biz: string, ask: object): Promise<Record<string, any> & { record: TaskRecord }> {
  const { taskId, result } = await runnerOf(biz).Run({ title: 'test', ...ask })
  const { msg, data } = await result()
  return { ...data, msg, record: (await TaskService.get(taskId))! }
}

test('a long text is spoken piece by piece', async () => {
  // The first sentence takes 21 characters with its full stop, and 140 more would exceed the 150
  // of a piece, so there are two records. Together they have 162 characters; at about a tenth of a
  // second for each that makes 16 s.
  const { audio, record } = await make('LongTextTts', {
    text: `${'长'.repeat(20)}。${'文'.repeat(140)}`,
    soundGenerate,
  })
  expect(describeMedia(audio)).toBe('mp3, 16 s')
  expect(record.jobResult.SoundGenerate.records).toHaveLength(2)
})

test('the cues of a subtitle file are heard at their times, whatever their order', async () => {
  const srt = join(folder, 'mixed.srt')
  const cues = ['00:00:09,000 --> 00:00:10,000\r\nOne second', '00:00:02,500 --> 00:00:03,000\r\nTwo seconds of talk']
  // The file begins with a byte order mark, has Windows line ends, and holds a block without a
  // time between the cues. The later cue stands first.
  writeFileSync(srt, `\uFEFF1\r\n${cues.join('\r\n\r\nNo cue\r\n\r\n2\r\n')}`)
  const { audio } = await make('SubtitleTts', { srt, soundGenerate })
  // Rounded to 50 ms, as the starts are measured in the finished sound and may be off by a little.
  expect(sentencesIn(audio).map(time => Math.round(time / 50) * 50)).toEqual([2500, 9000])

  // The task must end while the file is parsed, before a voice is asked for anything.
  writeFileSync(srt, '1\n99:59:00,000 --> 99:59:02,000\nMistyped')
  expect(await make('SubtitleTts', { srt, soundGenerate })).toMatchObject({
    msg: translate('error.subtitleTooLate', { text: 'Mistyped', time: '99:59:00,000' }),
    record: { jobResult: { step: 'ParseSrt' } },
  })
})

test('signs alone stay silent; a text with which the voice fails is named', async () => {
  const srt = join(folder, 'signs.srt')
  // Cue number `at` lasts from second `at` to the next. The seconds have one digit, so nine texts
  // are the most this can write.
  const write = (...texts: string[]) =>
    writeFileSync(srt, texts.map((text, at) => `00:00:0${at},000 --> 00:00:0${at + 1},000\n${text}`).join('\n\n'))
  // The signs keep their records and their seconds, but get no audio. So the two sentences are
  // heard at 1000 and 3000, and the records of the signs are skipped below.
  write('♪', 'One second', '…', 'One second')
  const { audio, record } = await make('SubtitleTts', { srt, soundGenerate })
  expect(sentencesIn(audio).map(time => Math.round(time / 50) * 50)).toEqual([1000, 3000])
  const [, one, , again] = record.jobResult.SoundGenerate.records
  expect(again.audio, 'what is said twice is spoken once').toBe(one.audio)

  const reason = 'No letter is known'
  // Greek letters count as words, so this text does reach the voice, and the message has to hold
  // both the text and the reason of the model.
  write('One second', 'Ωμέγα')
  expect((await make('SubtitleTts', { srt, soundGenerate })).msg).toBe(
    translate('error.textNotSpoken', { text: 'Ωμέγα', reason }),
  )
  // Nothing is left to speak and no record has audio, which is a failure of its own instead of an
  // empty sound.
  write('♪')
  expect((await make('SubtitleTts', { srt, soundGenerate })).msg).toBe(translate('error.speechNoText'))
})

test('texts that are changed while others are spoken are heard as they are by then', async () => {
  // 140, 130, 120 and 110 characters: any two neighbours exceed 150, so each text becomes a record
  // of its own.
  const texts = ['长', '文', '字', '声'].map((letter, index) => letter.repeat(140 - 10 * index))
  const { taskId, result } = await runnerOf('LongTextTts').Run({ title: '', text: texts.join('。'), soundGenerate })
  const read = async () => (await TaskService.get(taskId))!.jobResult.SoundGenerate?.records ?? []
  // Waits for the first audio, so that the change below meets a task that is in the middle of its
  // list.
  await expect.poll(async () => (await read())[0]?.audio).toBeTruthy()
  // Without the first record all others move up one place. What is being spoken meanwhile no
  // longer belongs at its old index, and `speak` has to find it by its text.
  await TaskService.change(taskId, ({ jobResult }) => {
    const [, second, third, last] = jobResult.SoundGenerate.records
    return { jobResult: { SoundGenerate: { records: [second, third, { ...last, text: 'Changed' }] } } }
  })
  await result()
  expect((await read()).map(({ text, audio }: SpokenText) => `${text[0]}: ${describeMedia(audio)}`)).toEqual([
    '文: pcm_s16le, 13 s',
    '字: pcm_s16le, 12 s',
    'C: pcm_s16le, 1 s',
  ])
})

test('what was spoken and is gone, with its whole day too, is spoken anew; the rest is not', async () => {
  const text = `${'长'.repeat(20)}。${'文'.repeat(140)}`
  const { record } = await make('LongTextTts', { text, soundGenerate })
  // Puts the finished task back to the step that joins the sounds, and lets it run again. That
  // step needs files which the test has deleted, so the length of 16 s shows that they were made
  // anew.
  const joinAgain = async () => {
    await TaskService.update(record.id, { status: 'queue', jobResult: { step: 'Combine' } })
    await useTaskStore().dispatch('LongTextTts', record.id)
    const { audio, record: now } = await make('LongTextTts', { taskId: record.id })
    expect(describeMedia(audio)).toBe('mp3, 16 s')
    return now.jobResult.SoundGenerate.records.map(({ audio }: SpokenText) => audio)
  }
  const [first, second] = record.jobResult.SoundGenerate.records
  rmSync(first.audio)
  // Only the first gets a new file. The second keeps its path, so it was not spoken again, and the
  // path can be used to delete its folder next.
  expect(await joinAgain()).toEqual([expect.not.stringContaining(first.audio), second.audio])
  rmSync(dirname(second.audio), { recursive: true })
  await joinAgain()
})

test('another voice speaks in a video when it was spoken before, with texts that are changed at any time', async () => {
  const given = { video: clip('beats.mp4'), soundAsr: { serverKey: 'studio|1.0.0', param: {} }, soundGenerate }
  const asked = await make('SoundReplace', given)
  const { records } = asked.record.jobResult.Confirm
  expect(records).toHaveLength(10)

  const runner = runnerOf('SoundReplace')
  // Of the ten sentences only the third and the fourth are kept.
  await runner.answer(asked.record.id, { records: records.slice(2, 4) }, { status: 'queue' })
  const reviewed = await make('SoundReplace', { taskId: asked.record.id })
  expect(reviewed.record.jobResult.CombineConfirm.status).toBe('pending')

  // As the card writes a changed text. The task tries to put all together once more.
  const [first, second] = reviewed.record.jobResult.SoundGenerate.records
  // An empty `audio` is what makes `speak` take up a record again; the first keeps its own and is
  // left alone.
  const changed = { ...second, text: 'Two seconds of talk', audio: '' }
  await TaskService.update(asked.record.id, {
    status: 'queue',
    jobResult: { step: 'Combine', SoundGenerate: { records: [first, changed] } },
  })
  await useTaskStore().dispatch('SoundReplace', asked.record.id)
  await make('SoundReplace', { taskId: asked.record.id })
  // The task has stopped for a second look at the result; an empty answer accepts it as it is.
  await runner.answer(asked.record.id, {}, { status: 'queue' })
  const { video, srt } = await make('SoundReplace', { taskId: asked.record.id })
  // Only one start is heard for the two records, so the subtitle file below has to show that both
  // texts are there.
  expect(sentencesIn(video).map(time => Math.round(time / 50) * 50)).toEqual([2000])
  expect(describeMedia(video)).toBe('h264 64x36 + aac, 10 s')
  expect(parseSrt(readFileSync(srt, 'utf8')).map(({ text }) => text)).toEqual([first.text, changed.text])
})

test('a video is cut by its sentences, of which the last stays as exactly in its place as the first', async () => {
  const { record } = await make('VideoQuickCut', { video: clip('beats.mp4'), soundAsr: studio })
  const { records } = record.jobResult.Confirm
  expect(records).toHaveLength(10)
  // Others may use the model while the film is cut.
  expect(await runnerOf('VideoQuickCut').needs!(record.id)).toBeUndefined()
  // Each with 110 ms behind it.
  const longer = records.map((one: QuickCutRecord) => ({ ...one, end: one.start + 310 }))
  await runnerOf('VideoQuickCut').answer(record.id, { records: longer }, { status: 'queue' })
  const { seen, heard } = beatsOf((await make('VideoQuickCut', { taskId: record.id })).video)
  expect(seen).toHaveLength(10)
  // Each piece is 310 ms long, so beat `index` is due at 100 + index * 310, the tenth at 2890. An
  // error of 10 ms in each cut would add up to 90 ms there and exceed the 80 that are allowed.
  for (const times of [seen, heard])
    expect(times.filter((time, index) => Math.abs(time - (100 + index * 310)) > 80)).toEqual([])
})

test('where sentences overlap each picture is seen once, in the order of the list', async () => {
  const { record } = await make('VideoQuickCut', { video: clip('downloaded.mp4'), soundAsr: studio })
  const sentence = (start: number, end: number, include = true) => ({ start, end, text: 'Said', include })
  // At 25 pictures a second the first gives 125-149 and the second 25-49. The last would give
  // 40-129, of which 40-49 and 125-129 were seen already, so 50-124 remain. The sentence that is
  // left out takes nothing away: its pictures 35-39 also lie in the second.
  const records = [sentence(5000, 6000), sentence(1000, 2000), sentence(1400, 1600, false), sentence(1600, 5200)]
  await runnerOf('VideoQuickCut').answer(record.id, { records }, { status: 'queue' })
  const numbers = numbersOf((await make('VideoQuickCut', { taskId: record.id })).video).map(([number]) => number)
  const run = (from: number, to: number) => Array.from({ length: to - from }, (_, place) => from + place)
  expect(numbers).toEqual([...run(125, 150), ...run(25, 125)])
})
