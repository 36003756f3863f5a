/** How loud a sound is, moment by moment: what its waveform is drawn from. */
import { mediaAddress } from '../../lib/file'
import { audioFilter, inStep } from '../../task/ffmpeg/arguments'
import { makeFile, type Watch } from '../../task/ffmpeg/run'

export const peaksPerSecond = 50

/** From 0 to 1, where 1 is the loudest moment. An hour takes three seconds. */
export async function readPeaks(path: string, watch?: Watch) {
  const loudness = ['aresample=8000', 'pan=mono|c0=c0', 'aeval=abs(val(0))', `aresample=${peaksPerSecond}`]
  const file = await makeFile('raw', ['-i', path, '-vn', ...audioFilter(inStep, ...loudness), '-f', 's16le'], watch)
  try {
    const samples = new Int16Array(await (await fetch(mediaAddress(file))).arrayBuffer())
    const loudest = samples.reduce((most, sample) => Math.max(most, sample), 1)
    return Float32Array.from(samples, sample => Math.max(0, sample / loudest))
  } finally {
    await $mapi.file.clean([file])
  }
}
