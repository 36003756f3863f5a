import '../../../test/mapi'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { describeMedia, openClips, type ClipName } from '../../../test/clips'
import { translate } from '../../lang'
import { useTaskStore } from '../../store/task'
import { TaskService } from '../service'
import { audioNormal } from './AudioNormal'
import { ffmpeg } from './Ffmpeg'
import { mediaFormatConvert } from './MediaFormatConvert'
import { videoSpeed } from './VideoSpeed'

const runners = {
  VideoSpeed: videoSpeed,
  AudioNormal: audioNormal,
  MediaFormatConvert: mediaFormatConvert,
  Ffmpeg: ffmpeg,
}
const { clip, remove } = openClips()

beforeAll(() => Object.entries(runners).forEach(([biz, runner]) => useTaskStore().register(biz, runner)))
afterAll(remove)

/** What the result files of a task are, or what the user reads when it fails. */
async function make(biz: keyof typeof runners, ask: object) {
  const { result } = await runners[biz].Run({ title: 'test', ...ask } as any)
  const { code, msg, data } = await result()
  if (code) return msg
  const files = Object.values(data!).filter(value => value && value !== 'success')
  return files.map(describeMedia).join('; ')
}

const noPicture = translate('error.noPicture')
const noSound = translate('error.noSound')

test.concurrent.each<[ClipName, string]>([
  [`"it's" 数字人 & $(x) %d.mp4`, 'h264 320x180 + aac, 1 s'],
  ['upright.mp4', 'h264 180x320 + aac, 1 s'],
  ['silent.mp4', 'h264 320x180, 1 s'],
  ['varying.mp4', 'h264 320x180 + aac, 1 s'],
  ['odd.avi', 'h264 322x182 + aac, 1 s'],
  ['no times.mkv', 'h264 320x180 + aac, 1 s'],
  ['sound only.mp4', noPicture],
  ['broken.mp4', noPicture],
  ['empty.mp4', noPicture],
  ['deleted.mp4', translate('error.fileNotFound')],
])('%s at double speed: %s', async (name, result) => {
  expect(await make('VideoSpeed', { video: clip(name), speed: 2 })).toBe(result)
})

test.concurrent.each<[ClipName, string]>([
  ['upright.mp4', 'h264 180x320 + aac, 2 s'],
  ['odd.avi', 'h264 322x182 + aac, 2 s'],
  ['film.mov', 'h264 320x180 + aac, 2 s'],
  ['song.mp3', 'mp3, 2 s'],
  ['sound only.mp4', 'mp3, 2 s'],
  ['silent.mp4', noSound],
])('%s with an even loudness: %s', async (name, result) => {
  expect(await make('AudioNormal', { file: clip(name) })).toBe(result)
})

const mp4 = { targetFormat: 'mp4', videoCodec: 'libx264', audioCodec: 'aac', videoBitrate: 2000, audioBitrate: 128 }
const lossless = (targetFormat: string) => ({ ...mp4, targetFormat, lossless: true })
const mp3 = { targetFormat: 'mp3', videoCodec: '', audioCodec: 'libmp3lame', videoBitrate: 0, audioBitrate: 0 }

test.concurrent.each<[ClipName, format: object, string]>([
  ['odd.avi', mp4, 'h264 322x182 + aac, 2 s'],
  ['song.mp3', mp4, 'aac, 2 s'],
  ['no times.mkv', mp3, 'mp3, 2 s'],
  ['silent.mp4', mp3, noSound],
  ['upright.mp4', lossless('webm'), 'vp9 180x320 + opus, 2 s'],
  ['odd.avi', lossless('mkv'), 'h264 322x182 + aac, 2 s'],
  ['sound.flac', lossless('wav'), 'pcm_s24le, 2 s'],
  ['sound.flac', lossless('mp3'), 'mp3, 2 s'],
  ['plain.mp4', lossless('flac'), 'flac, 2 s'],
  ['plain.mp4', lossless('aac'), 'aac, 2 s'],
])('%s as %o: %s', async (name, format, result) => {
  expect(await make('MediaFormatConvert', { media: clip(name), ...format })).toBe(result)
})

test('a command of the user reads its inputs and keeps its outputs, also when it runs again', async () => {
  const ask = { input1: clip(`"it's" 数字人 & $(x) %d.mp4`), input2: clip('song.mp3') }
  const commands = [
    '-i',
    '{input1:mp4}',
    ' -i ',
    '{input2}',
    '-map',
    '0:v',
    '{output1:mp4}',
    '-map',
    '1:a',
    '{output3:wav}',
  ]
  const result = 'h264 320x180, 2 s; pcm_s16le, 2 s'
  expect(await make('Ffmpeg', { ...ask, commands })).toBe(result)

  const [{ id }] = await TaskService.listByStatus('Ffmpeg', ['success'])
  await TaskService.update(id, { status: 'queue', jobResult: { step: 'Execute' } })
  await useTaskStore().dispatch('Ffmpeg', id)
  expect(await make('Ffmpeg', { taskId: id })).toBe(result)
  expect(await make('Ffmpeg', { commands: ['-i', '{input1}', '{output1:mp4}'] })).toMatch(/^FFmpeg error \(code 1\): /)
})
