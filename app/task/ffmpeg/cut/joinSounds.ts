/** The sound of films that follow one another. */
import { filmInput, playableSound, silence, soundForTwo } from '../arguments'
import type { MediaStreams } from '../probe'
import type { Watch } from '../run'
import type { Desk } from './desk'
import type { PlacedClip } from './join'
import { listInput } from './list'
import { packetLength } from './sound'

/** Sounds that are stored alike are copied, others encoded. Answers ffmpeg's arguments for an input with all of them. */
export async function joinSounds(clips: PlacedClip[], desk: Desk, watch: Watch) {
  const sources = clips.flatMap(({ source }) => (source?.media.sound ? [source] : []))
  const [first] = sources
  const length = first && packetLength(first.media)
  const isCopied = sources.every(
    ({ media, film }) => isAlike(media, first.media) && isUnbroken(film.heard, packetLength(media)),
  )
  if (!length || !isCopied) return encodeSounds(clips, desk, watch)
  const runs = planRuns(
    clips.map(clip => ({ ...clip, heard: clip.source?.film.heard ?? [] })),
    length,
  )
  const silent = Math.max(0, ...runs.map(({ clip, to }) => (clip ? 0 : to)))
  const silence = silent ? await makeSilence(first.media, (silent + 1) * length, desk) : ''
  const entries = runs.map(({ clip, from, to, at }) => {
    const middle = (packet: number) => (clip ? clip.heard[packet] - clip.heard[0] : packet * length) + length / 2
    const file = clip?.source?.film.sound ?? silence
    return { file, begin: middle(from), end: middle(to - 1), at: at + length / 2 }
  })
  return listInput(entries, desk)
}

/** More than two channels can stand in several orders. */
function isAlike({ sound }: MediaStreams, { sound: other }: MediaStreams) {
  const told = ['codec_name', 'profile', 'sample_rate', 'channels']
  return sound!.codec_name === 'aac' && sound!.channels <= 2 && told.every(name => sound![name] === other![name])
}

/** Whether each packet follows the one before it, as they do unless something was lost, or a clock goes wrong. */
const isUnbroken = (heard: number[], length = 0) =>
  heard.every((time, packet) => Math.abs(time - heard[0] - packet * length) < length / 2)

interface Heard {
  /** When each packet is, in seconds of the clip. */
  heard: number[]
  at: number
  length: number
}

/** Packets from one place to before another, and when the first is heard. Silent ones are of no clip. */
interface Run<Sound> {
  clip?: Sound
  from: number
  to: number
  at: number
}

/**
 * They follow one another throughout, never further than one from their pictures, with silent ones where there are
 * none: browsers would play on over a gap, and all that follows would be heard too early.
 */
export function planRuns<Sound extends Heard>(clips: Sound[], length: number) {
  const runs: Run<Sound>[] = []
  // Players need one to begin with, and leave it out.
  let next = -length
  const put = (from: number, to: number, clip?: Sound) => {
    if (from >= to) return
    runs.push({ clip, from, to, at: next })
    next += (to - from) * length
  }
  const waitFor = (time: number) => put(1, 1 + Math.round((time - next) / length))
  for (const clip of clips) {
    const times = clip.heard.map(time => clip.at + time)
    const from = times.findIndex(time => time > next - length / 2)
    const to = times.findLastIndex(time => time < clip.at + clip.length - length / 2) + 1
    if (from < 0 || from >= to) continue
    waitFor(times[from])
    put(from, to, clip)
  }
  const { at, length: seconds } = clips.at(-1)!
  waitFor(at + seconds)
  return runs
}

/** In packets like those of the film's sound. */
const makeSilence = ({ sound }: MediaStreams, seconds: number, desk: Desk) =>
  desk.make('mp4', [
    ...['-f', 'lavfi', '-i', `anullsrc=r=${sound!.sample_rate}:cl=${sound!.channels === 1 ? 'mono' : 'stereo'}`],
    ...['-t', String(seconds), '-c:a', 'aac', '-bsf:a', 'setts=ts=TS-STARTPTS'],
  ])

async function encodeSounds(clips: PlacedClip[], desk: Desk, watch: Watch) {
  const sources = clips.flatMap(({ source }) => source ?? [])
  const sounds = clips.map(({ source, length }, place) => {
    const sound = source ? soundForTwo(sources.indexOf(source), source.media) : silence(length)
    return `${sound},apad=whole_dur=${length},atrim=end=${length}[a${place}]`
  })
  const all = clips.map((_, place) => `[a${place}]`).join('')
  const graph = [...sounds, `${all}concat=n=${clips.length}:v=0:a=1[a]`].join(';')
  const inputs = sources.flatMap(({ video, media }) => filmInput(video, media))
  const args = [...inputs, '-filter_complex', graph, '-map', '[a]', ...playableSound]
  const { at, length } = clips.at(-1)!
  return ['-i', await desk.make('m4a', args, { ...watch, duration: at + length })]
}
