/** Frames around what the viewer is to look at, each with an arrow that points to it. */
import type { Rectangle, Size } from '../../lib/rectangle'
import type { Draw, PictureClip, TimedPicture } from './clip'
import { colorWithOpacity } from './color'
import type { TimedRectangle } from './rectangles'

export interface MarkLook {
  borderColor: string
  /** Pixels, as is the radius. */
  borderWidth: number
  /** From 0 to 1. */
  borderOpacity: number
  borderRadius: number
  borderStyle: 'solid' | 'dashed'
}

/** What holds where nothing else was chosen. */
export const defaultMarkLook: MarkLook = {
  borderColor: '#ff0000',
  borderWidth: 10,
  borderOpacity: 0.5,
  borderRadius: 10,
  borderStyle: 'solid',
}

/** Microseconds. */
const blink = 200_000
const steadyUntil = 1e6

/** Where several overlap, only the first is seen. Those that last a second or longer blink. */
export function markClip(times: TimedRectangle[], size: Size, look: MarkLook): PictureClip {
  const marks = times.map(({ startMs, endMs, ...place }) => {
    const start = startMs * 1000
    const span = 2 * blink * Math.max(1, Math.round((endMs * 1000 - start) / (2 * blink)))
    return { start, end: start + span, isBlinking: span >= steadyUntil, draw: drawMark(place, size, look) }
  })
  const drawingAt = (time: number) => {
    const mark = marks.find(({ start, end }) => start <= time && time < end)
    const isOff = mark?.isBlinking && Math.floor((time - mark.start) / blink) % 2
    return isOff ? undefined : mark?.draw
  }
  const changes = marks.flatMap(({ start, end }) =>
    Array.from({ length: (end - start) / blink + 1 }, (_, turn) => start + turn * blink),
  )
  const pictures = [...new Set([0, ...changes])]
    .sort((one, other) => one - other)
    .map((start): TimedPicture => ({ start, draw: drawingAt(start) }))
  return { pictures: pictures.filter(({ draw }, index) => !index || draw !== pictures[index - 1].draw) }
}

const drawMark =
  (place: Rectangle, size: Size, look: MarkLook): Draw =>
  context => {
    const { borderColor, borderWidth, borderOpacity, borderRadius, borderStyle } = look
    const color = colorWithOpacity(borderColor, borderOpacity)
    context.lineJoin = 'round'
    context.lineWidth = borderWidth
    context.strokeStyle = color
    context.fillStyle = color
    if (borderStyle === 'dashed') context.setLineDash([2 * borderWidth, borderWidth])
    context.beginPath()
    context.roundRect(place.x, place.y, place.width, place.height, borderRadius)
    context.stroke()

    const length = Math.min(size.width, size.height) / 8
    const spot = findSpot(place, size, length)
    if (!spot) return
    context.setLineDash([])
    context.translate(spot.x, spot.y)
    context.rotate((spot.angle * Math.PI) / 180)
    context.scale(length / 1024, length / 1024)
    context.strokeStyle = borderColor
    const arrow = new Path2D(arrowShape)
    context.fill(arrow)
    context.stroke(arrow)
  }

/** Points upwards, 1024 high around its middle. */
const arrowShape = 'M0 -440 L400 0 H170 V440 H-170 V0 H-400 Z'

/** Beside the first corner that has room for the arrow, which points there. A frame that fills the picture has none. */
function findSpot({ x, y, width, height }: Rectangle, size: Size, length: number) {
  const away = 0.375 * length
  const [left, top, right, bottom] = [x - away, y - away, x + width + away, y + height + away]
  const spots = [
    { x: right, y: bottom, angle: 315 },
    { x: right, y: top, angle: 225 },
    { x: left, y: bottom, angle: 45 },
    { x: left, y: top, angle: 135 },
  ]
  const isWithin = (middle: number, side: number) => middle >= length / 2 && middle <= side - length / 2
  return spots.find(spot => isWithin(spot.x, size.width) && isWithin(spot.y, size.height))
}
