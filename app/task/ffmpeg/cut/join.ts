/** Puts films that are stored alike one behind the other, or a picture before or after one. What was there is copied. */
import { hasHighRange } from '../arguments'
import { videoFacts, wholeLength, type MediaStreams } from '../probe'
import { during, type Watch } from '../run'
import { isKnown, tryCopy } from './copy'
import { readBytes, type Desk } from './desk'
import { encodedSets, encodeFor, smoothRate } from './encode'
import { openFilm, type OpenFilm } from './film'
import { joinSounds } from './joinSounds'
import { canTurnBack, fromRgb, matrixOf, waysOf } from './picture'
import { joinSets, withSets, type Sets } from './sets'
import { writeFilm } from './write'

interface Source {
  video: string
  media: MediaStreams
  film: OpenFilm
}

/** One of those that follow one another. */
interface Clip {
  /** What it is copied from, unless it was made for this. */
  source?: Source
  /** An mp4 file with nothing but the picture. */
  file: string
  sets: Sets
  frames: number
  /** Seconds until the next one begins. */
  length: number
}

export interface PlacedClip extends Clip {
  /** When it begins, in seconds. */
  at: number
}

/** Answers nothing for films that have to be encoded: also where the copy failed. */
export async function joinFilms(videos: string[], medias: MediaStreams[], watch: Watch) {
  if (!medias.every(media => isKnown(media) && isAlike(media, medias[0]))) return
  return tryCopy(watch, async desk => {
    const opening = videos.map((video, place) => openWhole(video, medias[place], desk, watch))
    // None may still be written when they are removed.
    await Promise.allSettled(opening)
    const sources = await Promise.all(opening)
    return joinClips(sources.map(clipOf), sources[0], desk, watch)
  })
}

/** What is seen before a film or after it. */
interface Extra {
  /** ffmpeg's arguments for what it is made of. */
  input: string[]
  /** They make frames as large as the film is seen, in RGB and at its rate. */
  filters: string[]
  frames: number
}

/** The same for a film with one of them. */
export async function joinExtra(video: string, media: MediaStreams, extra: Extra, isFirst: boolean, watch: Watch) {
  if (!isKnown(media) || hasHighRange(media) || !canTurnBack(media)) return
  return tryCopy(watch, async desk => {
    const { input, filters, frames } = extra
    const source = await openWhole(video, media, desk, watch)
    const stored = [...filters, 'setsar=1', fromRgb(media), ...waysOf(media).store]
    const file = await encodeFor(source.film, media, [...input, '-vf', stored.join(',')], desk)
    const sets = joinSets(source.film.sets, await encodedSets(file, desk))
    const made = { file, sets, frames, length: frames / videoFacts(media).fps }
    return joinClips(isFirst ? [made, clipOf(source)] : [clipOf(source), made], source, desk, watch)
  })
}

/** Whether players can go on from one to the other as if they were one film. */
function isAlike(one: MediaStreams, other: MediaStreams) {
  const [rate, otherRate] = [one, other].map(media => videoFacts(media).fps)
  // That of a phone is never the same twice.
  return Math.abs(rate / otherRate - 1) < 0.02 && lookOf(one) === lookOf(other)
}

function lookOf(media: MediaStreams) {
  const { width, height } = videoFacts(media)
  const stored = [
    ...['codec_name', 'profile', 'level', 'width', 'height', 'pix_fmt', 'has_b_frames'],
    ...['color_range', 'color_space', 'color_primaries', 'color_transfer'],
  ]
  return String([width, height, matrixOf(media), ...stored.map(name => media.picture![name])])
}

const isWrittenAlike = (one: OpenFilm, other: OpenFilm) =>
  one.scale === other.scale && one.areRepeated === other.areRepeated

async function openWhole(video: string, media: MediaStreams, desk: Desk, { signal }: Watch): Promise<Source> {
  const whole = { start: 0, end: wholeLength(media), speed: 1 }
  return { video, media, film: await openFilm(video, media, [whole], desk, { signal }) }
}

function clipOf(source: Source): Clip {
  const { film, media } = source
  const { frames, times } = film
  const rate = smoothRate(media)
  const last = times[frames.length - 1]
  // The last picture is seen until the sound has ended, too. The next one comes in step with it.
  const length = last + Math.max(1, Math.round((wholeLength(media) - last) * rate)) / rate
  return { source, file: film.picture, sets: film.sets, frames: frames.length, length }
}

async function joinClips(clips: Clip[], { video, film, media }: Source, desk: Desk, watch: Watch) {
  const sets = clips.map(clip => clip.sets).reduce(joinSets)
  if (!areClear(sets, clips, film) || !clips.every(canFollow)) return
  if (clips.some(({ source }) => source && !isWrittenAlike(source.film, film))) return
  await $mapi.file.writeBuffer(film.head, withSets(await readBytes(film.head), sets))
  let [seconds, frames] = [0, 0]
  const placed = clips.map((clip): PlacedClip => {
    const at = seconds
    seconds += clip.length
    frames += clip.frames
    return { ...clip, at }
  })
  const pictures = placed.map(({ file, at, source }) => ({ file, at: at + (source?.film.times[0] ?? 0) }))
  // Of the head only what it tells of the film is taken.
  const entries = [{ file: film.head, end: -1, at: 0 }, ...pictures]
  const sound = await joinSounds(placed, desk, during(watch, 0, 0.5))
  return writeFilm({ video, entries, sound, frames, seconds }, media, film.scale, desk, during(watch, 0.5, 1))
}

/** Those of one clip have numbers of their own; of two clips different ones may have the same. */
function areClear(sets: Sets, clips: Clip[], { codec }: OpenFilm) {
  const count = (some: Sets) => some.flat().length
  return clips.some(clip => count(clip.sets) === count(sets)) && sets.every(({ length }) => length <= codec.mostSets)
}

/** So late a picture may begin without being missed. */
const nearby = 0.1

/** A clip must need nothing that was before it, nor end with a key frame: decoders may take two in a row for one. */
function canFollow({ source, frames, length }: Clip, place: number, clips: Clip[]) {
  if (!source) return frames > 1
  const { film } = source
  const isLast = place === clips.length - 1
  const isWhole = film.starts[0] === 0 && !film.hasHidden && film.times[0] < nearby
  return isWhole && (isLast || (!film.frames.at(-1)!.isStart && !standsStill(film, length)))
}

/**
 * Whether the last picture is seen for long, as no other is: the sound goes on without it. Behind such a one browsers leave
 * out most pictures for a second.
 */
function standsStill({ times, frames }: OpenFilm, length: number) {
  const last = frames.length - 1
  const seconds = length - times[last]
  return seconds > 1 && !times.some((time, place) => place <= last && time - times[place - 1] > seconds / 2)
}
