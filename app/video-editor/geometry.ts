/** Where pictures lie: on the canvas of the preview, and in the output. */
import type { Rectangle, Size } from '../lib/rectangle'
import {
  isVisible,
  type Geometry,
  type ImageTrackItem,
  type TrackItem,
  type TrackLineData,
  type VideoTrackItem,
} from './project'

/** Where an item is drawn on the canvas. */
export function drawnRectangle(item: Geometry, canvas: Size): Rectangle {
  const width = (item.width * item.scaleX) / 100
  const height = (item.height * item.scaleY) / 100
  return {
    x: canvas.width / 2 - width / 2 + item.centerX,
    y: canvas.height / 2 - height / 2 + item.centerY,
    width,
    height,
  }
}

/** Where an item must lie to cover a rectangle of the output. */
export function covering(item: Geometry, { x, y, width, height }: Rectangle, canvas: Size, output: Size) {
  const scale = canvas.width / output.width
  return {
    centerX: (x + width / 2) * scale - canvas.width / 2,
    centerY: (y + height / 2) * scale - canvas.height / 2,
    scaleX: ((width * scale) / item.width) * 100,
    scaleY: ((height * scale) / item.height) * 100,
  }
}

/** Where an item lies in the output, in whole pixels. */
export function outputRectangle(item: Geometry, canvas: Size, output: Size): Rectangle {
  const whole = (length: number) => Math.floor((length * output.width) / canvas.width)
  const { x, y, width, height } = drawnRectangle(item, canvas)
  return { x: whole(x), y: whole(y), width: whole(width), height: whole(height) }
}

/** The lines with the place of each picture in the output. */
export function withRectangles(lines: TrackLineData[], canvas: Size, output: Size): TrackLineData[] {
  const place = (item: TrackItem) =>
    isVisible(item) ? { ...item, rect: outputRectangle(item, canvas, output) } : { ...item }
  return lines.map(line => ({ ...line, list: line.list.map(place) }))
}

/** Gives a picture the size that it has at 100 %: its own, or what the canvas has room for. */
export function fitToCanvas(item: VideoTrackItem | ImageTrackItem, canvas: Size, scale = 1) {
  const { width = 0, height = 0 } = item.source
  const factor = Math.min(1, canvas.width / width, canvas.height / height) * scale
  Object.assign(item, { width: width * factor, height: height * factor })
}
