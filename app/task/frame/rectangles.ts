/** What the user has marked in the picture of a video, and when. */
import { aRange, type Range } from '../ffmpeg/ranges'
import type { Rectangle, Size } from '../../lib/rectangle'

export interface TimedRectangle extends Range, Rectangle {}

export const aRectangle: TimedRectangle = { ...aRange, x: 0, y: 0, width: 100, height: 100 }

/** Without what lies outside the frame, in whole pixels. */
export const fitRectangles = (times: TimedRectangle[], frame: Size) =>
  times
    .map(({ x, y, width, height, ...time }): TimedRectangle => {
      const [left, top] = [Math.max(0, x), Math.max(0, y)]
      const [right, bottom] = [Math.min(frame.width, x + width), Math.min(frame.height, y + height)]
      const place = { x: left, y: top, width: right - left, height: bottom - top }
      return { ...time, ...floor(place) }
    })
    .filter(({ width, height }) => width > 0 && height > 0)

/** To the shape of the frame, so that nothing looks stretched: around its middle as far as there is room. */
export function widen({ x, y, width, height, ...time }: TimedRectangle, frame: Size): TimedRectangle {
  const shape = frame.width / frame.height
  const wide = { width: Math.max(width, height * shape), height: Math.max(height, width / shape) }
  const place = (middle: number, length: number, whole: number) =>
    Math.min(Math.max(0, middle - length / 2), whole - length)
  const left = place(x + width / 2, wide.width, frame.width)
  return { ...time, ...floor({ x: left, y: place(y + height / 2, wide.height, frame.height), ...wide }) }
}

const floor = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: Math.floor(x),
  y: Math.floor(y),
  width: Math.floor(width),
  height: Math.floor(height),
})
