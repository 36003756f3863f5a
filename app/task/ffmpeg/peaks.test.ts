import '../../../test/mapi'
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, test, vi } from 'vitest'
import { openClips } from '../../../test/clips'
import { toMp3 } from './convert'
import { readPeaks } from './peaks'

const { clip, remove } = openClips()
afterAll(remove)

// Pages read files so, Node.js does not.
vi.stubGlobal('fetch', async (address: string) => new Response(await readFile(fileURLToPath(address))))

test('the wave of a sound that begins late begins late, and so does what is recognised of a recording', async () => {
  const firstBeep = async (path: string) => (await readPeaks(path, 50)).findIndex(peak => peak > 0.5) / 50
  const usual = await firstBeep(clip('beats.mp4'))
  expect((await firstBeep(clip('late.mp4'))) - usual).toBeCloseTo(0.5, 1)
  expect((await firstBeep(await toMp3(clip('late sound.ts')))) - usual).toBeCloseTo(0.5, 1)
})
