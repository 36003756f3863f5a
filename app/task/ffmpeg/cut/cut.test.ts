import '../../../../test/mapi'
import { afterAll, expect, test } from 'vitest'
import { beatsOf, numbersOf, openClips, packetsOf } from '../../../../test/clips'
import { cutVideo } from './cut'

const { clip, remove } = openClips()
afterAll(remove)

const parts = [
  { startMs: 0, endMs: 3310 },
  { startMs: 3800, endMs: 4490 },
  { startMs: 5200, endMs: 7800 },
]

test.concurrent.each([
  ['phone.mp4', 100],
  ['one key.mp4', 80],
  ['open.mp4', 80],
  ['screen.mkv', 80],
  ['stream.flv', 80],
  ['10 bit phone.mp4', 0],
])('of %s every wanted picture is seen at its time, %d at least as they were', async (name, copied) => {
  const made = await cutVideo(clip(name), parts)
  const source = numbersOf(clip(name))
  let at = 0
  const wanted = parts.flatMap(({ startMs, endMs }) => {
    const late = at - startMs
    at += endMs - startMs
    const seen = source.filter(([, time]) => time >= startMs - 19 && time < endMs - 19)
    return seen.map(([number, time]) => [number, expect.closeTo(time + late, -2)])
  })
  expect(numbersOf(made)).toEqual(wanted)
  const own = new Set(packetsOf(clip(name)))
  expect(packetsOf(made).filter(packet => own.has(packet)).length).toBeGreaterThanOrEqual(copied)
})

test('what is heard stays with what is seen', async () => {
  const parts = [
    { startMs: 0, endMs: 3333 },
    { startMs: 5077, endMs: 10_000 },
  ]
  const { seen, heard } = beatsOf(await cutVideo(clip('call.mp4'), parts))
  expect(seen.length).toBeGreaterThan(6)
  expect(Math.max(...seen.map((time, place) => Math.abs(time - heard[place])))).toBeLessThan(25)
})
