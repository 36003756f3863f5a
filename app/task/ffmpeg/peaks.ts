/** How loud a sound is, moment by moment: what its waveform is drawn from. */
import { mediaAddress } from '../../lib/file'
import { audioFilter, inStep } from './arguments'
import { makeFile, type Watch } from './run'

/** Rises with the loudest channel at once and falls within some 10 ms, so that few moments a second tell all peaks. */
const envelope = "aeval='st(0, max(max(abs(val(0)), abs(val(1))), 0.99 * ld(0)))'"

/** So many a second, from 0 to 1. An hour takes four seconds. */
export async function readPeaks(path: string, perSecond: number, watch?: Watch) {
  const filters = audioFilter(inStep, 'aresample=8000', envelope, `aresample=${perSecond}`)
  const file = await makeFile('raw', ['-i', path, '-vn', ...filters, '-f', 'f32le'], watch)
  try {
    return new Float32Array(await (await fetch(mediaAddress(file))).arrayBuffer())
  } finally {
    await $mapi.file.clean([file])
  }
}
