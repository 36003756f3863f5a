/** Zooms into what the user has marked in a video, and out again. */
import { defineMarkedRunner } from '../defineMarkedRunner'
import type { Size } from '../frame/clip'
import { createCombinator, zentroWriteStream } from '../frame/combine'
import { fitRectangles, type TimedRect } from '../frame/rectangles'
import { zoomClip } from '../frame/zoom'

interface Ask {
  video: string
  zoomDurationMs: number
}

export const videoZoom = defineMarkedRunner<Ask, TimedRect>({
  biz: 'VideoZoom',
  isConfirmed: true,
  render({ video, zoomDurationMs }, times, source, watch) {
    const marks = fitRectangles(times, source)
    const inShape = marks.map(mark => widen(mark, source)).sort((one, other) => one.startMs - other.startMs)
    const clip = zoomClip(video, { ...source, size: source, times: inShape, zoomDurationMs: zoomDurationMs || 500 })
    return zentroWriteStream(createCombinator(source, [clip]), watch)
  },
})

/** To the shape of the whole picture, so that nothing looks stretched: around its middle as far as there is room. */
function widen(mark: TimedRect, frame: Size): TimedRect {
  const shape = frame.width / frame.height
  const [width, height] = [Math.max(mark.width, mark.height * shape), Math.max(mark.height, mark.width / shape)]
  const place = (middle: number, length: number, whole: number) =>
    Math.floor(Math.min(Math.max(0, middle - length / 2), whole - length))
  return {
    ...mark,
    x: place(mark.x + mark.width / 2, width, frame.width),
    y: place(mark.y + mark.height / 2, height, frame.height),
    width: Math.floor(width),
    height: Math.floor(height),
  }
}
