/** Writes a film that is copied from several files. */
import { noChapters, pictureTag } from '../arguments'
import { framesCopied, type MediaStreams } from '../probe'
import { runFfmpeg, type Watch } from '../run'
import type { Desk } from './desk'
import { listInput, type Entry } from './list'

interface Copy {
  /** The film whose title it has, */
  video: string
  /** and whose chapters, if all of it is played at its time. */
  isWhole?: boolean
  /** Of the picture. */
  entries: Entry[]
  /** ffmpeg's arguments for the input with the sound, if there is one. */
  sound: string[]
  /** So many it must have. */
  frames: number
  seconds: number
}

/** The picture is stored as that of `media`, with so many ticks a second. Answers nothing if a frame is missing or too much. */
export async function writeFilm(copy: Copy, { picture }: MediaStreams, scale: number, desk: Desk, watch: Watch) {
  const { video, isWhole, entries, sound, frames, seconds } = copy
  const args = [
    ...['-copyts', '-i', video, ...(await listInput(entries, desk)), ...sound],
    ...['-map', '1:v', ...(sound.length ? ['-map', '2:a'] : []), '-c', 'copy', ...(isWhole ? [] : noChapters)],
    ...pictureTag(picture!.codec_name),
    ...['-bsf:v', 'setts=pts=PTS:dts=max(DTS\\,PREV_OUTDTS+1)', '-video_track_timescale', String(scale)],
    ...['-moov_size', String(headSize(copy))],
  ]
  const file = await desk.temp('mp4')
  const output = await runFfmpeg(['-v', 'level+verbose', ...args, file], {
    ...watch,
    duration: seconds,
    successFileCheck: file,
  })
  // Versions of ffmpeg differ in how they find a frame, and nothing else would tell that one began too early.
  if (framesCopied(output) === frames) return desk.keep(file)
}

/**
 * Bytes that are kept free for the head, which is written last, so that the film can be watched while it still loads. Else
 * all of it would be written twice.
 */
const headSize = ({ frames, seconds }: Copy) => 20_000 + 50 * (frames + 100 * Math.ceil(seconds))
