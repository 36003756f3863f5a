/** What an audio player holds. ffmpeg reads it: decoded, a long sound would fill the page's memory. */
import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'
import { FileUtil, mediaAddress } from '../../lib/file'
import { audioFilter, inStep } from '../../task/ffmpeg/arguments'
import { MachineFault } from '../../task/ffmpeg/failure'
import { readPeaks } from '../../task/ffmpeg/peaks'
import { makeFile } from '../../task/ffmpeg/run'

export type Sound = ReturnType<typeof openSound>

/** What models take. */
const sampleRate = 16_000
const peaksPerSecond = 400

export interface Wave {
  peaks: Float32Array
  /** Seconds. */
  duration: number
}

/** The part that a crop starts with: without the first and the last second, but all of a short sound. */
export const firstCrop = (duration: number) =>
  duration > 2 ? { start: 1, end: duration - 1 } : { start: 0, end: duration }

/** `origin` is "made" for a temp file that goes with the sound, "chosen" for a file that the user has taken instead. */
export function openSound(source: string, origin: 'given' | 'chosen' | 'made' = 'given') {
  const address = mediaAddress(source)
  const path = FileUtil.urlToPath(address)
  const closed = new AbortController()
  const files: Promise<string>[] = []
  let wave: Promise<Wave> | undefined

  return {
    address,
    isNew: origin !== 'given',

    wave: () => (wave ??= readWave(path, closed.signal).catch(tellWhy)),

    /** A new temp file of the sound, or of the part between two seconds, as models take it. */
    toWav(part?: { start: number; end: number }) {
      const sample = (seconds: number) => Math.floor(seconds * sampleRate)
      const cut = part ? [`atrim=start_sample=${sample(part.start)}:end_sample=${sample(part.end)}`] : []
      const filters = audioFilter(inStep, `aresample=${sampleRate}`, ...cut)
      // No more than the sound: not every model can read what else a WAV file may tell.
      const plain = ['-map_metadata', '-1', '-fflags', '+bitexact']
      const file = makeFile('wav', ['-i', path, '-vn', ...filters, ...plain]).catch(tellWhy)
      files.push(file)
      return file
    },

    /** Files that are still being made of it may be wanted, such as by a voice that is being saved. */
    async close() {
      closed.abort()
      await Promise.allSettled(files)
      if (origin === 'made') await $mapi.file.clean([path])
    },
  }
}

async function readWave(path: string, signal: AbortSignal) {
  const peaks = await readPeaks(path, peaksPerSecond, { signal })
  return { peaks, duration: peaks.length / peaksPerSecond }
}

function tellWhy(error: unknown): never {
  const isOfSound = !(error instanceof MachineFault || String(error).startsWith('FileNotFound'))
  throw isOfSound ? new Fault(translate('error.noSound')) : error
}
