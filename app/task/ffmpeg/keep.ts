/** Takes over into an mp4 or mp3 file what need not be encoded again. */
import { evenPicture, playablePicture, videoFilter } from './arguments'
import { videoFacts, type MediaStreams } from './probe'

/** What an mp4 file can hold and is played, with what it takes to get there. */
const mp4Pictures: Record<string, string[]> = {
  h264: [],
  // By this name players of Apple know it.
  hevc: ['-tag:v:0', 'hvc1'],
  av1: [],
  vp9: [],
  mpeg2video: [],
  // DivX files may hold two frames in one.
  mpeg4: ['-bsf:v:0', 'mpeg4_unpack_bframes'],
}

/** The input, and how its picture gets into an mp4 file: with its covers as it is, or encoded. */
export function keepPicture(path: string, media: MediaStreams) {
  const codec = media.picture!.codec_name
  // An avi file does not tell when each frame is shown. Of MPEG-4 that can be worked out.
  const isCopied = codec in mp4Pictures && (media.format.format_name !== 'avi' || codec === 'mpeg4')
  return {
    input: ['-fflags', '+genpts', '-i', path],
    picture: isCopied
      ? ['-map', '0:V:0', ...keepCovers(media), '-c:v', 'copy', ...mp4Pictures[codec]]
      : ['-map', '0:V:0', ...videoFilter(...evenPicture(videoFacts(media))), ...playablePicture],
  }
}

/** To be copied. */
export const keepCovers = ({ covers }: MediaStreams) =>
  covers
    .filter(({ codec_name }) => ['mjpeg', 'png'].includes(codec_name))
    .flatMap(({ index }) => ['-map', `0:${index}`])
