/** Moves into parts of a video's picture, and out again. */
import type { Change, Stretch } from '../ffmpeg/cut/picture'
import { rate } from './arguments'
import type { Rectangle, Size } from '../../lib/rectangle'
import type { VideoClip } from './clip'
import type { TimedRectangle } from './rectangles'

interface Zoom {
  times: TimedRectangle[]
  size: Size
  /** Of the video, in seconds. */
  duration: number
  /** How long a movement takes. */
  zoomDurationMs: number
}

/** What is seen from a time on, at which the movement there ends. */
interface View extends Rectangle {
  startMs: number
  isWhole?: boolean
}

/** From one view to the next: it is shown from `start` on, and left between `leave` and `end`, all in frames. */
interface Move {
  from: View
  to: View
  start: number
  leave: number
  end: number
}

/** ffmpeg reads the expressions of a filter anew for each frame, and each filter that was at work keeps its memory. */
const movesOfFilter = 12

export const zoomClip = (video: string, zoom: Zoom): VideoClip => ({
  video,
  filters: zoomFilters(zoom, { start: 0, end: Infinity }, rate),
})

/** The same for a film that stays as it is while its whole picture is shown. */
export const zoomChange = (zoom: Zoom): Change => ({
  times: zoom.times.map(({ startMs, endMs }) => ({ startMs: startMs - zoom.zoomDurationMs, endMs })),
  async open(stretch, fps) {
    const filters = zoomFilters(zoom, stretch, fps)
    return { filters: () => filters.join(',') || 'null' }
  },
})

/** For the frames of a stretch, so many a second. */
function zoomFilters(zoom: Zoom, { start, end }: Stretch, fps: number) {
  const toFrame = (ms: number) => (ms / 1000 - start) * fps
  const moves = listMoves(listViews(zoom), zoom.zoomDurationMs, toFrame).filter(
    move => move.end > 0 && move.start < (end - start) * fps,
  )
  const groups = Array.from({ length: Math.ceil(moves.length / movesOfFilter) }, (_, index) =>
    moves.slice(index * movesOfFilter, (index + 1) * movesOfFilter),
  )
  return groups.map(group => moveThrough(group, zoom.size))
}

/** Between two rectangles the whole picture is shown, unless the time is too short for a movement there. */
function listViews({ times, size, duration, zoomDurationMs }: Zoom) {
  const whole = { x: 0, y: 0, ...size, isWhole: true }
  const views: View[] = []
  let position = 0
  const inOrder = [...times].sort((one, other) => one.startMs - other.startMs)
  for (const { startMs, endMs, x, y, width, height } of inOrder) {
    if (startMs - position >= zoomDurationMs) views.push({ ...whole, startMs: position })
    views.push({ x, y, width, height, startMs })
    position = endMs
  }
  if (position < duration * 1000) views.push({ ...whole, startMs: position })
  return views
}

/** While the whole picture is shown there is nothing to do. */
function listMoves(views: View[], zoomDurationMs: number, toFrame: (ms: number) => number) {
  const moves = views.map((from, index): Move => {
    const to = views[index + 1] ?? { ...from, startMs: 1e9 }
    const start = toFrame(index ? from.startMs : 0)
    // A rectangle that is seen for less than a movement is reached all the same.
    const leave = Math.max(start, toFrame(to.startMs - zoomDurationMs))
    return { from, to, start: from.isWhole ? leave : start, leave, end: toFrame(to.startMs) }
  })
  return moves.filter(({ from, to }) => !from.isWhole || !to.isWhole)
}

function moveThrough(moves: Move[], size: Size) {
  const follow = (edge: (view: View) => number) =>
    moves.reduceRight((later, { from, to, leave, end }) => {
      const [start, change] = [edge(from), edge(to) - edge(from)].map(pixels => pixels.toFixed(2))
      // Here the first frame has the number 1.
      const part = `max(0,(on-${round(leave + 1)})/${round(end - leave)})`
      return `if(lt(on,${round(end + 1)}),${start}+${change}*${part},${later})`
    }, '0')
  // Pixels are counted by their middle.
  const left = ({ x, width }: View) => x + (width / size.width - 1) / 2
  const top = ({ y, height }: View) => y + (height / size.height - 1) / 2
  const [x0, y0] = [follow(left), follow(top)]
  const [x3, y3] = [follow(view => left(view) + view.width), follow(view => top(view) + view.height)]
  const corners = Object.entries({ x0, y0, x1: x3, y1: y0, x2: x0, y2: y3, x3, y3 })
  const places = corners.map(([name, place]) => `${name}='${place}'`).join(':')
  const times = moves.map(({ start, end }) => `gte(n,${round(start)})*lt(n,${round(end)})`).join('+')
  return `perspective=eval=frame:sense=source:${places}:enable='${times}'`
}

const round = (frame: number) => +frame.toFixed(2)
