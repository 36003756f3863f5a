/** A small copy of a video that the browser cannot decode, for looking at it only. It is made once a file. */
import { fittedCanvas } from '../../lib/rectangle'
import { evenPicture, filmInput, playableColors, videoFilter } from './arguments'
import { probeMedia, videoFacts } from './probe'
import { makeFile, type Watch } from './run'

export async function playableCopy(path: string, watch?: Watch) {
  const { size, lastModified } = await $mapi.file.stat(path)
  const key = { playableCopy: path, size, lastModified }
  const known = await $mapi.file.cacheGetPath(key)
  if (known) return known
  const media = await probeMedia(path)
  const source = videoFacts(media)
  const small = videoFilter(...evenPicture(media, { ...fittedCanvas(source), fps: source.fps }))
  const picture = [...small, ...playableColors, '-c:v', 'libx264']
  // Many key frames make it quick to jump.
  const args = [...filmInput(path, media), ...picture, '-preset', 'ultrafast', '-crf', '23', '-g', '12', '-c:a', 'aac']
  const copy = await makeFile('mp4', args, watch, 'error.videoPreviewConvertFailed')
  await $mapi.file.cacheSet(key, copy)
  return copy
}
