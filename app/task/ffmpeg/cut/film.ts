/** Takes picture and sound out of a video as they are, and tells how they are stored. */
import { Fault } from '../../../../contract/fault'
import { onlyTimed, pictureTag } from '../arguments'
import type { MediaStreams } from '../probe'
import { runFfmpeg, type Watch } from '../run'
import { codecs, type Codec } from './codec'
import { readBytes, type Desk } from './desk'
import { jumpTo, readFrom } from './graph'
import { describeFilm, type Film, type Part } from './plan'
import { bringsSets, readSets, type Sets } from './sets'
import { packetLength } from './sound'

export interface OpenFilm extends Film {
  codec: Codec
  /** An mp4 file with nothing but the picture, whose first frame is seen at 0. */
  picture: string
  /** The same with that frame alone. */
  head: string
  /** Its parameter sets. */
  sets: Sets
  /** Whether each key frame brings them, too, as in streams. */
  areRepeated: boolean
  /** Whether it holds frames that players skip by order of the video, as those before a place where it was trimmed. */
  hasHidden: boolean
  /** Ticks a second in both, and in all that is joined with them. */
  scale: number
  /** Of the picture, a second. */
  bits: number
  /** An mp4 file with nothing but the sound, if that can be copied. */
  sound: string
  /** When each packet of it is heard in the video. */
  heard: number[]
}

/** As much of it as the parts need. */
export async function openFilm(
  video: string,
  media: MediaStreams,
  parts: Part[],
  desk: Desk,
  watch: Watch,
): Promise<OpenFilm> {
  const from = jumpTo(Math.min(...parts.map(({ start }) => start)), media)
  const duration = Math.max(...parts.map(({ end }) => end)) - from + 2
  const [picture, head, sound] = await Promise.all(['mp4', 'mp4', 'mp4'].map(desk.temp))
  const [frames, starts, packets] = await Promise.all(['txt', 'txt', 'txt'].map(desk.temp))
  const { codec_name, time_base } = media.picture!
  const codec = codecs[codec_name]
  const scale = timeScale(time_base)
  const hasPackets = !!packetLength(media)

  const [pictures, sounds] = ['0:V:0', '0:a:0'].map(stream => ['-map', stream, '-c', 'copy', '-map_chapters', '-1'])
  const fromZero = ['-bsf', 'setts=pts=PTS-STARTPTS:dts=DTS-STARTPTS', '-video_track_timescale', String(scale)]
  const film = [...pictures, ...fromZero, ...pictureTag(codec_name)]
  const list = ['-f', 'framecrc']
  const args = [
    ...['-y', ...readFrom(from), '-t', String(duration), '-i', video],
    ...[...film, picture],
    ...[...film, '-frames:v', '1', head],
    ...[...pictures, ...list, frames],
    ...[...pictures, '-bsf:v', `filter_units=pass_types=${codec.starts}`, ...list, starts],
    ...(hasPackets ? [...sounds, ...fromZero, sound, ...sounds, ...list, packets] : []),
    ...(media.sound && !hasPackets ? onlyTimed('0:a:0') : []),
  ]
  await runFfmpeg(args, { ...watch, duration })

  const made = hasPackets ? [frames, starts, packets] : [frames, starts]
  const texts = await Promise.all(made.map(async file => (await $mapi.file.read(file))!))
  // Joined by an editor, it may go on with other parameters, which come beside a frame, and a new film would lose them.
  if (/, S=\d+,.*\b\d\d/.test(texts[0])) throw new Fault('The parameters change midway')
  const [stored, starting, sounding = []] = texts.map(text => readPackets(text, from))
  const isStart = new Set(starting.map(({ time }) => time))
  const described = describeFilm(stored.map(frame => ({ ...frame, isStart: isStart.has(frame.time) })))
  const bytes = stored.reduce((sum, { size }) => sum + size, 0)
  const bits = Math.round((8 * bytes) / (described.times.at(-1)! - described.times[0]))
  const heard = sounding.map(({ time }) => time)
  const first = await readBytes(head)
  const hasHidden = /, F=0x1?[4-7]\b/.test(texts[0])
  const told = { sets: readSets(first), areRepeated: bringsSets(first), hasHidden }
  return { ...described, codec, picture, head, ...told, scale, bits, sound, heard }
}

/** Of lines like "0, dts, pts, duration, size, …". */
function readPackets(text: string, from: number) {
  const [, ticks, second] = /^#tb 0: (\d+)\/(\d+)/m.exec(text)!.map(Number)
  const seconds = (time: string) => from + (Number(time) * ticks) / second
  return [...text.matchAll(/^0, *(-?\d+), *(-?\d+), *\d+, *(\d+)/gm)].map(([, dts, pts, size]) => ({
    time: seconds(pts),
    decoded: seconds(dts),
    size: Number(size),
  }))
}

/** Fine enough for whatever times the frames have. */
function timeScale(timeBase: string) {
  let scale = Number(timeBase.split('/')[1])
  while (scale < 10_000) scale *= 2
  return scale
}
