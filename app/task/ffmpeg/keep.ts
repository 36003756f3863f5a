/** Takes over into an mp4 or mp3 file what need not be encoded again. */
import { soundFilter, evenPicture, pictureTag, playablePicture, playableSound, videoFilter } from './arguments'
import { probeMedia, type MediaStreams } from './probe'
import { makeFile, type Watch } from './run'

/** What an mp4 file can hold and is played. */
const mp4Pictures = ['h264', 'hevc', 'av1', 'vp9', 'mpeg2video', 'mpeg4']
const mp4Sounds = ['aac', 'mp3', 'ac3', 'eac3']

/** The input, and how its picture gets into an mp4 file: with its covers as it is, or encoded. */
export function keepPicture(path: string, media: MediaStreams) {
  const codec = media.picture!.codec_name
  // An avi file does not tell when each frame is shown. Of MPEG-4 that can be worked out.
  const isCopied = mp4Pictures.includes(codec) && (media.format.format_name !== 'avi' || codec === 'mpeg4')
  // DivX files may hold two frames in one.
  const unpacked = codec === 'mpeg4' ? ['-bsf:v:0', 'mpeg4_unpack_bframes'] : []
  return {
    input: ['-fflags', '+genpts', '-i', path],
    picture: isCopied
      ? ['-map', '0:V:0', ...keepCovers(media), '-c:v', 'copy', ...pictureTag(codec), ...unpacked]
      : ['-map', '0:V:0', ...videoFilter(...evenPicture(media)), ...playablePicture],
  }
}

/** The same for its sound. */
const keepSound = (media: MediaStreams) => [
  ...['-map', '0:a:0?'],
  ...(mp4Sounds.includes(media.sound?.codec_name) ? ['-c:a', 'copy'] : [...soundFilter(media), ...playableSound]),
]

/** The same video, for a tool that has nothing to change. */
export async function keepVideo(path: string, watch?: Watch) {
  const media = await probeMedia(path)
  const { input, picture } = keepPicture(path, media)
  return makeFile('mp4', [...input, ...picture, ...keepSound(media)], watch)
}

/** To be copied. */
export const keepCovers = ({ covers }: MediaStreams) =>
  covers
    .filter(({ codec_name }) => ['mjpeg', 'png'].includes(codec_name))
    .flatMap(({ index }) => ['-map', `0:${index}`])
