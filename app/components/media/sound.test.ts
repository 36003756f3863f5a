import '../../../test/mapi'
import { readFileSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { openClips } from '../../../test/clips'
import { firstCrop, openSound } from './sound'

const { clip, remove } = openClips()
afterAll(remove)

test.each(['voice.wav', 'song.mp3'])('a part of %s has its very samples, in the form that models take', async name => {
  const sound = openSound(clip(name))
  const [whole, part] = await Promise.all([sound.toWav(), sound.toWav({ start: 0.33333, end: 1.77777 })])
  const samples = readFileSync(whole).subarray(44 + 2 * 5333, 44 + 2 * 28_444)
  const wav = readFileSync(part)
  expect(wav.subarray(44).equals(samples)).toBe(true)
  expect([wav.readUInt16LE(22), wav.readUInt32LE(24), wav.readUInt32LE(40)]).toEqual([1, 16_000, samples.length])
})

test.each([
  [10, 1, 9],
  [2, 0, 2],
  [0.5, 0, 0.5],
])('a crop of %d s starts with %d to %d s', (duration, start, end) => {
  expect(firstCrop(duration)).toEqual({ start, end })
})
