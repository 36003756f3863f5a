import '../../../../test/mapi'
import { afterAll, expect, test, vi } from 'vitest'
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
  ['new phone.mp4', 100],
  ['10 bit phone.mp4', 0],
])('of %s every wanted picture is seen at its time, %d at least as they were', async (name, copied) => {
  const made = await cutVideo(clip(name), parts, {}, ['h264', 'hevc'])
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

test.each([
  ['call.mp4', 0],
  ['torn.mp4', 0],
  ['late.mp4', 500],
])('what is heard in %s stays with what is seen, %d ms behind', async (name, late) => {
  const parts = [
    { startMs: 0, endMs: 3333 },
    { startMs: 5333, endMs: 10_000 },
  ]
  const { seen, heard } = beatsOf(await cutVideo(clip(name), parts))
  expect(seen.length).toBeGreaterThan(6)
  expect(Math.max(...seen.map((time, place) => Math.abs(time + late - heard[place])))).toBeLessThan(25)
})

test('a film is not encoded as a whole because the machine has ended its copying', async () => {
  const { spawnBinary } = $mapi.app
  const spawned = vi.spyOn($mapi.app, 'spawnBinary').mockImplementation(async (name, args, option) => {
    if (name === 'ffmpeg') throw new Error('ffmpeg failed with code 137 : ')
    return spawnBinary(name, args, option)
  })
  await expect(cutVideo(clip('phone.mp4'), parts)).rejects.toThrow('(code 137)')
  expect(spawned.mock.calls.filter(([name]) => name === 'ffmpeg').length).toBe(1)
  spawned.mockRestore()
})
