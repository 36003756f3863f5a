/** Makes one video of parts of another. They are copied where that is possible, and else encoded, but only once. */
import { Fault } from '../../../contract/fault'
import { audioFilter, evenPicture, inStep, noChapters, playablePicture, playableSound, soundAtSpeed } from './arguments'
import { concat } from './convert'
import { isKeyFrame, probeMedia, startOf, videoFacts, type MediaStreams, type VideoProbe } from './probe'
import { wholeFrames, type Range } from './ranges'
import { makeFile, type Watch } from './run'

export interface Part extends Range {
  speed?: number
  /** An animated picture in the middle of the part, the rest of which is darker. */
  icon?: string
}

/** They follow one another as they are given. */
export async function joinParts(video: string, parts: Part[], { signal, onProgress }: Watch = {}) {
  const media = await probeMedia(video)
  const source = videoFacts(media)
  const seen = parts.filter(part => countFrames(part, source) > 0.9)
  if (!seen.length) throw new Fault('No segments to process')
  const isCopied = await canCopy(video, seen)
  const length = ({ startMs, endMs }: Range) => endMs - startMs
  const cut = isCopied ? seen : wholeFrames(seen, source.fps).filter(length)

  // Joining them takes little, as the pictures are copied then.
  const total = 1.1 * cut.reduce((sum, part) => sum + length(part), 0)
  let done = 0
  const share = (size: number) => {
    const from = done
    done += size
    return { signal, onProgress: (part: number) => onProgress?.((from + part * size) / total) }
  }
  const files: string[] = []
  try {
    for (const part of cut) {
      const watch = share(length(part))
      files.push(await (isCopied ? cutSegmentCopy : cutSegment)(video, part, media, watch))
    }
    const join = isCopied ? concatVideosCopy : concatVideos
    return await join(files, share(total - done))
  } finally {
    await $mapi.file.clean(files)
  }
}

/** A sound may last longer than its picture. */
const countFrames = ({ startMs, endMs, speed = 1 }: Part, { duration, fps }: VideoProbe) =>
  ((Math.min(endMs / 1000, duration) - startMs / 1000) * fps) / speed

/** The first picture of a copy comes with the first key frame. */
async function canCopy(video: string, parts: Part[]) {
  if ($mapi.file.ext(video) !== 'mp4' || parts.some(({ speed = 1 }) => speed !== 1)) return false
  return (await Promise.all(parts.map(({ startMs }) => isKeyFrame(video, startMs)))).every(Boolean)
}

/** Jumps there, so that a part at the end of a long film comes as soon as one at its beginning. */
function span(video: string, { startMs, endMs }: Range, { picture, format }: MediaStreams) {
  const [start, end] = [startMs / 1000, endMs / 1000]
  // A jump goes to a picture, and would leave out the sound before the first one.
  if (start <= startOf(picture!, format)) return ['-itsoffset', String(-start), '-t', String(end), '-i', video]
  return ['-ss', String(start), '-t', String(end - start), '-i', video]
}

const cutSegmentCopy = (video: string, part: Part, media: MediaStreams, watch: Watch) =>
  makeFile('mp4', [...span(video, part, media), ...noChapters, '-c', 'copy', '-avoid_negative_ts', 'make_zero'], watch)

/** Only the sound is still to be encoded for the user: joined as it is, it would have gaps. */
function cutSegment(video: string, part: Part, media: MediaStreams, watch: Watch) {
  const { startMs, endMs, speed = 1, icon } = part
  const source = videoFacts(media)
  const frames = Math.max(1, Math.round(((endMs - startMs) * source.fps) / 1000 / speed))
  const film = [`[0:V:0]setpts=PTS/${speed}`, ...evenPicture(media), `trim=end_frame=${frames}`].join(',')
  const args = [
    ...span(video, part, media),
    ...(icon ? ['-ignore_loop', '0', '-i', icon] : []),
    ...['-filter_complex', `${film}${icon ? underIcon(source) : ''}[v]`, '-map', '[v]', '-map', '0:a:0?'],
    ...soundAtSpeed(speed, media),
    ...noChapters,
    ...playablePicture,
    ...['-c:a', 'alac'],
  ]
  return makeFile('mp4', args, { ...watch, duration: (endMs - startMs) / 1000 / speed })
}

/** The icon takes a fifth of the shorter side. */
function underIcon({ width, height }: VideoProbe) {
  const size = width > height ? `-1:${Math.floor(height / 5)}` : `${Math.floor(width / 5)}:-1`
  // `drawbox` would take away more of the colours than of the light.
  const darker = (black: string) => `${black}+(val-${black})*0.8`
  const grey = darker('(minval+maxval)/2')
  return (
    `,lutyuv=y=${darker('minval')}:u=${grey}:v=${grey}[film];[1:v]scale=${size}[icon];` +
    `[film][icon]overlay=(W-w)/2:(H-h)/2:shortest=1`
  )
}

const concatVideosCopy = (files: string[], watch: Watch) => concat('mp4', files, ['-c', 'copy'], watch)

const concatVideos = (files: string[], watch: Watch) =>
  concat('mp4', files, ['-c:v', 'copy', ...audioFilter(inStep), ...playableSound, '-movflags', '+faststart'], watch)
