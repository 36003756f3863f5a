import '../../../test/mapi'
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, test, vi } from 'vitest'
import { openClips } from '../../../test/clips'
import { readPeaks } from './peaks'

const { clip, remove } = openClips()
afterAll(remove)

// Pages read files so, Node.js does not.
vi.stubGlobal('fetch', async (address: string) => new Response(await readFile(fileURLToPath(address))))

test('the wave of a sound that begins late begins late', async () => {
  const firstBeep = async (name: string) => (await readPeaks(clip(name), 50)).findIndex(peak => peak > 0.5) / 50
  expect((await firstBeep('late.mp4')) - (await firstBeep('beats.mp4'))).toBeCloseTo(0.5, 1)
})
