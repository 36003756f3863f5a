/** Which frames of a film are copied and which are encoded, when only parts of it are played. Times in seconds. */
import { joinRanges } from '../ranges'
import type { Change, Stretch } from './picture'

export interface Part extends Stretch {
  speed: number
  change?: Change
}

export interface Frame {
  /** When it is seen. */
  time: number
  /** When it is decoded: it may need others that are seen later. */
  decoded: number
  /** Neither it nor those behind it need any before it. */
  isStart: boolean
}

export interface Film {
  /** As they are stored, which is the order in which they are decoded. */
  frames: Frame[]
  /** When one after the other is seen, and when the last one ends. */
  times: number[]
  /** Places where all frames before are the same in both orders: there a copy can end, */
  breaks: number[]
  /** and at these begin. */
  starts: number[]
}

/** Frames from one place to before another, in the order in which they are seen. */
interface Places {
  from: number
  to: number
}

export interface Piece extends Places {
  isCopy: boolean
}

/** A part that begins and ends with a frame, and when it is played. */
export interface PlannedPart extends Part {
  at: number
  pieces: Piece[]
}

export function describeFilm(frames: Frame[]): Film {
  const times = frames.map(({ time }) => time).sort((one, other) => one - other)
  const [first, last] = [times[0], times.at(-1)!]
  let latest = -Infinity
  const breaks = frames.flatMap(({ time }, place) => {
    const isBreak = !place || latest === times[place - 1]
    latest = Math.max(latest, time)
    return isBreak ? [place] : []
  })
  return {
    frames,
    times: [...times, last + (last - first) / Math.max(1, frames.length - 1)],
    starts: breaks.filter(place => frames[place].isStart),
    breaks: [...breaks, frames.length],
  }
}

/** A copy of less is not worth a piece of its own. */
const fewFrames = 5
/** How far from its time a cut may be to fall between two frames. */
const nearby = 0.1
/** By so many seconds more a sound lasts longer than its picture only where that stands still at the end. */
export const stillness = 0.5
/** Some files tell times in whole milliseconds. */
const rounding = 0.001

/** Nothing for a film that should rather be encoded as a whole, since more than `mostEncoded` of its frames would be. */
export function planCut(film: Film, parts: Part[], mostEncoded: number): PlannedPart[] | undefined {
  const { times, frames } = film
  const nearest = (seconds: number) =>
    times.findIndex((time, place) => place === frames.length || seconds < (time + times[place + 1]) / 2)
  const planned: PlannedPart[] = []
  let at = 0
  for (const part of parts) {
    const [from, to] = [nearest(part.start), nearest(part.end)]
    // A sound may begin before the picture, and end after it.
    const start = from ? times[from] : part.start
    const end = to < frames.length ? times[to] : Math.max(part.end, times[to])
    if (Math.max(Math.abs(start - part.start), Math.abs(end - part.end)) > nearby) return
    if (from === to) continue
    const changed = part.speed === 1 ? findChanged(film, part) : [{ from, to }]
    if (!changed) return
    const pieces = splitPart(film, { from, to }, changed)
    planned.push({ ...part, start, end, at, pieces })
    at += (end - start) / part.speed
  }
  const pieces = planned.flatMap(part => part.pieces)
  const count = (some: Piece[]) => some.reduce((sum, { from, to }) => sum + to - from, 0)
  const encoded = count(pieces.filter(({ isCopy }) => !isCopy))
  return encoded < count(pieces) * mostEncoded ? planned : undefined
}

/** Milliseconds. A copy of less between two changes is not worth their edges. */
const briefly = 1000

/** All frames that are seen while there is something to do; nothing where that is when there are none. */
function findChanged({ times }: Film, { end, change }: Part): Places[] | undefined {
  const late = (change?.times ?? []).map(({ startMs, endMs }) => ({ startMs, endMs: endMs + briefly }))
  const changed = joinRanges(late, 1000 * end + briefly)
    .map(({ startMs, endMs }) => ({ start: startMs / 1000, end: (endMs - briefly) / 1000 }))
    .filter(({ start, end }) => start < end)
  const [first, last] = [times[0] - nearby, times.at(-1)! + stillness]
  if (changed.some(({ start, end }) => start < first || end > last)) return
  return changed.map(({ start, end }) => ({
    from: Math.max(
      0,
      times.findLastIndex(time => time <= start + rounding),
    ),
    to: times.findIndex((time, place) => place === times.length - 1 || time >= end - rounding),
  }))
}

/** What is encoded goes on to the next place to copy from. */
function splitPart({ starts, breaks }: Film, { from, to }: Places, changed: Places[]): Piece[] {
  const pieces: Piece[] = []
  let [begin, free] = [from, from]
  for (const next of [...changed, { from: to, to }]) {
    const first = starts.find(place => place >= free) ?? to
    const last = breaks.findLast(place => place <= next.from)!
    if (last - first >= fewFrames) {
      pieces.push({ from: begin, to: first, isCopy: false }, { from: first, to: last, isCopy: true })
      begin = last
    }
    free = next.to
  }
  return [...pieces, { from: begin, to, isCopy: false }].filter(piece => piece.from < piece.to)
}
