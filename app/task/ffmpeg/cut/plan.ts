/** Which frames of a film are copied and which are encoded, when only parts of it are played. Times in seconds. */

export interface Part {
  start: number
  end: number
  speed: number
  /** An animated picture in the middle of the part, the rest of which is darker. */
  icon?: string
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
export interface Piece {
  from: number
  to: number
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
    const pieces = part.speed === 1 ? splitPart(film, from, to) : [{ from, to, isCopy: false }]
    planned.push({ ...part, start, end, at, pieces })
    at += (end - start) / part.speed
  }
  const pieces = planned.flatMap(part => part.pieces)
  const count = (some: Piece[]) => some.reduce((sum, { from, to }) => sum + to - from, 0)
  const encoded = count(pieces.filter(({ isCopy }) => !isCopy))
  return encoded <= count(pieces) * mostEncoded ? planned : undefined
}

function splitPart({ starts, breaks }: Film, from: number, to: number): Piece[] {
  const first = starts.find(place => place >= from) ?? to
  const last = breaks.findLast(place => place <= to)!
  if (last - first < fewFrames) return [{ from, to, isCopy: false }]
  const pieces = [
    { from, to: first, isCopy: false },
    { from: first, to: last, isCopy: true },
    { from: last, to, isCopy: false },
  ]
  return pieces.filter(piece => piece.from < piece.to)
}
