/** What the user has marked in the picture of a video, and when. */
import type { Range } from '../ffmpeg/ranges'
import type { Rect, Size } from './clip'

export interface TimedRect extends Range, Rect {}

/** In whole pixels, without what lies outside the frame. */
export function fitRectangles<Timed extends TimedRect>(times: Timed[], frame: Size): Timed[] {
  const within = ({ x, y, width, height }: Rect) => {
    const [left, top] = [Math.max(0, x), Math.max(0, y)]
    const [right, bottom] = [Math.min(frame.width, x + width), Math.min(frame.height, y + height)]
    return floor({ x: left, y: top, width: right - left, height: bottom - top })
  }
  return times.map(time => ({ ...time, ...within(time) })).filter(({ width, height }) => width > 0 && height > 0)
}

export const floor = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.floor(x),
  y: Math.floor(y),
  width: Math.floor(width),
  height: Math.floor(height),
})
