import '../../../../test/mapi'
import { afterAll, expect, test } from 'vitest'
import { beatsOf, look, numbersOf, openClips, packetsOf, streamOf } from '../../../../test/clips'
import { runTask } from '../../../../test/runner'
import { changeSpeed } from '../convert'
import { probeMedia } from '../probe'
import { cutVideo } from './cut'
import { joinFilms } from './join'
import { planRuns } from './joinSounds'

const { clip, remove } = openClips()
afterAll(remove)

const join = async (videos: string[]) => joinFilms(videos, await Promise.all(videos.map(probeMedia)), {})

test.concurrent.each([
  ['phone.mp4', 7800],
  ['new phone.mp4', 7800],
  ['screen.mkv', 7800],
  ['downloaded.mp4', 7800],
])('films like %s follow one another picture by picture, as they were', async (name, length) => {
  const film = clip(name)
  // It has parameters that the film itself has not.
  const part = await cutVideo(film, [{ startMs: 1500, endMs: 7800 }], {}, ['h264', 'hevc'])
  const made = (await join([film, part, film]))!
  const [whole, rest] = [film, part].map(numbersOf)
  const late = (frames: number[][], by: number) =>
    frames.map(([number, time]) => [number, expect.closeTo(time + by, -2)])
  const wanted = [...whole, ...late(rest, length), ...late(whole, length + 6300)]
  expect(numbersOf(made)).toEqual(wanted)
  expect(numbersOf(streamOf(made)).map(([number]) => number)).toEqual(wanted.map(([number]) => number))
  const packets = (video: string) => packetsOf(video).slice(1)
  expect(packets(made)).toEqual([film, part, film].flatMap(packets))
})

test.each([
  ['are turned otherwise', 'plain.mp4', 'upright.mp4'],
  ['were encoded otherwise', 'stream.flv', 'second stream.flv'],
  ['hold what was cut off', 'beats.mp4', 'trimmed.mp4'],
  ['are heard long after their last picture', 'still heard.mp4', 'plain.mp4'],
  ['have a single picture', 'one frame.mp4', 'one frame.mp4'],
  ['need a picture before the first', 'begun midway.mp4', 'begun midway.mp4'],
])('films that %s are not copied', async (_why, ...names) => {
  expect(await join(names.map(clip))).toBeUndefined()
})

test('each sound stays with its picture, however late it begins or early it ends; where there is none it is silent', async () => {
  const names = ['falls silent.mp4', 'late.mp4', 'mute beats.mp4', 'beats.mp4']
  const made = (await join(names.map(clip)))!
  const { seen, heard } = beatsOf(made)
  expect(seen.length).toBe(40)
  const beats = [...seen.slice(0, 5), ...seen.slice(10, 20).map(time => time + 500), ...seen.slice(30)]
  expect(heard).toEqual(beats.map(time => expect.closeTo(time, -2)))
})

test('a sound that is stored in another way is heard, too, and its share of the work is told', async () => {
  const film = clip('beats.mp4')
  const media = await probeMedia(film)
  const other = { ...media, sound: { ...media.sound, profile: 'HE-AAC' } }
  const told: number[] = []
  const made = (await joinFilms([film, film], [media, other], { onProgress: part => told.push(part) }))!
  expect(beatsOf(made).heard.length).toBe(20)
  expect(told[0]).toBeLessThanOrEqual(0.5)
})

test.each<[what: string, heard: [first: number, last: number][], runs: string]>([
  [
    'films',
    [
      [-1, 9],
      [-1, 9],
    ],
    '0: 0-11, 1: 1-11',
  ],
  [
    'one that begins late',
    [
      [-1, 9],
      [3, 9],
    ],
    '0: 0-11, silence of 3, 1: 0-7',
  ],
  [
    'one that ends early',
    [
      [-1, 6],
      [-1, 9],
    ],
    '0: 0-8, silence of 2, 1: 0-11',
  ],
  [
    'one without',
    [
      [-1, 9],
      [0, -1],
      [-1, 9],
    ],
    '0: 0-11, silence of 9, 2: 0-11',
  ],
])('the sounds of %s follow one another without a gap', (_what, spans, wanted) => {
  const clips = spans.map(([first, last], place) => ({
    heard: Array.from({ length: last - first + 1 }, (_, packet) => first + packet),
    at: 10 * place,
    length: 10,
  }))
  const told = planRuns(clips, 1).map(({ clip, from, to }) =>
    clip ? `${clips.findIndex(({ at }) => at === clip.at)}: ${from}-${to}` : `silence of ${to - from}`,
  )
  expect(told.join(', ')).toBe(wanted)
})

test.each([
  ['turn', 'upright.mp4', [0, 70, 179, 249]],
  ['stretch', 'old camera.mp4', [124, 0, 303, 179]],
])('a picture stands as it was given before a film that players %s, which stays as it was', async (_how, name, box) => {
  const ask = { video: clip(name), image: clip('blue.png'), position: 'start', duration: 2, animation: 'none' }
  const { video } = await runTask('VideoMergeImage', ask)
  expect(look(await changeSpeed(video, 1), 1).box('#00f')).toEqual(box.map(edge => expect.closeTo(edge, -1)))
  expect(packetsOf(video)).toEqual(expect.arrayContaining(packetsOf(clip(name)).slice(1)))
})
