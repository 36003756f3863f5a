/*
 * Builds, cuts and converts sounds inside a browser page, because `AudioBuffer` is a class of the
 * browser that Node lacks. One page serves both tests: `beforeAll` opens it with the module, whose
 * exports the callbacks reach through `globalThis.subject`, and `afterAll` closes its browser.
 * Sounds stay in the page; plain numbers go in and come back to be compared.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openModule } from '../../test/browser'

let page: Page
beforeAll(async () => void (page = await openModule(join(import.meta.dirname, 'audioBuffer.ts'))))
// `page` is still undefined where opening it has failed; the optional steps keep the clean-up from
// adding an error of its own.
afterAll(() => page?.context().browser()?.close())

/** The WAV file of the part between two seconds. Every list is a channel, a sample a second. */
async function cutWav(channels: number[][], start: number, end: number, sampleRate = 8000) {
  const bytes = await page.evaluate(
    ({ channels, start, end, sampleRate }) => {
      const { audioBufferUtil } = (globalThis as any).subject as typeof import('./audioBuffer')
      const length = channels[0].length * sampleRate
      const sound = new AudioBuffer({ numberOfChannels: channels.length, length, sampleRate })
      channels.forEach((values, channel) =>
        sound.getChannelData(channel).forEach((_, at, samples) => (samples[at] = values[Math.floor(at / sampleRate)])),
      )
      return [...new Uint8Array(audioBufferUtil.audioBufferToWav(audioBufferUtil.audioBufferCut(sound, start, end)))]
    },
    { channels, start, end, sampleRate },
  )
  return Buffer.from(bytes)
}

test('a cut sound becomes a WAV file with its own channels and rate', async () => {
  const left = [0, 1.5, -1.5, 0]
  const right = [0, 0.5, -0.5, 0]
  const wav = await cutWav([left, right], 1, 3)
  // A header of 44 bytes, then two seconds of 8000 frames with 4 bytes each.
  expect(wav.length).toBe(44 + 2 * 8000 * 4)
  expect(wav.toString('latin1', 0, 4) + wav.toString('latin1', 8, 16) + wav.toString('latin1', 36, 40)).toBe(
    'RIFFWAVEfmt data',
  )
  const numbers = [4, 16, 24, 28, 40].map(at => wav.readUInt32LE(at))
  expect(numbers).toEqual([36 + 64_000, 16, 8000, 32_000, 64_000])
  expect([20, 22, 32, 34].map(at => wav.readUInt16LE(at))).toEqual([1, 2, 4, 16])
  // A second takes 8000 × 4 = 32,000 bytes; the left sample stands at byte 0 of a frame, the right
  // one at byte 2.
  const frame = (second: number) => [0, 2].map(at => wav.readInt16LE(44 + second * 32_000 + at))
  // 1.5 and -1.5 are held at the limits instead of wrapping round, and 0.5 × 32767 = 16383.5 is
  // rounded up.
  expect([frame(0), frame(1)]).toEqual([
    [32767, 16384],
    [-32768, -16384],
  ])
})

test('a sound gets another rate and more channels', async () => {
  const samples = await page.evaluate(() => {
    const { audioBufferUtil } = (globalThis as any).subject as typeof import('./audioBuffer')
    const sound = new AudioBuffer({ numberOfChannels: 1, length: 5, sampleRate: 16_000 })
    sound.copyToChannel(new Float32Array([0, 0.25, 0.5, 0.75, 1]), 0)
    return Array.from(audioBufferUtil.audioBufferConvert(sound, 8000, 2).getChannelData(1))
  })
  // The step is 2, so samples 0 and 2 are taken and the fifth is left over. Channel 1 repeats the
  // single source channel.
  expect(samples).toEqual([0, 0.5])
})
