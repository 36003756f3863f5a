/*
 * Sends marks from stored milliseconds to timeline items and back, and compares what returns.
 * `place` makes an image item of a mark with `frameOf`, and `read` adds the rectangles in film
 * pixels before `readSelections` turns the items into marks again. The last test keeps one item
 * and changes it between two readings, because there the difference from its stored copy decides.
 */
import { expect, test } from 'vitest'
import { fittedCanvas } from '../lib/rectangle'
import { covering, fitToCanvas, withRectangles } from './geometry'
import type { ImageTrackItem, TrackLineData } from './project'
import { frameOf, readSelections, rectSelector, timeRangeSelector, type TimeRangeSelection } from './selection'
import { editorFrameRate } from './time'

const film = { width: 1920, height: 1080 }
const canvas = fittedCanvas(film)

/** A frame as the editor places it: half as high as the canvas, and of its shape. */
function place(selection: TimeRangeSelection): TrackLineData {
  // `raw` is spread over this shape, so a mark that was read before keeps its own geometry.
  const shape = { centerX: 0, centerY: 0, scaleX: (720 / 405) * 100, scaleY: 100 }
  const { start = 0, duration = 0, ...geometry } = { ...shape, ...frameOf(selection) }
  const source = { width: 1000, height: 1000 }
  const item = { type: 'image', start, end: start + duration * editorFrameRate, ...geometry, source } as ImageTrackItem
  fitToCanvas(item, canvas, 0.5)
  return { type: 'image', list: [item] }
}

function read(selections: TimeRangeSelection[], selector = timeRangeSelector) {
  const tracks = withRectangles(selections.map(place), canvas, film)
  return readSelections({ setting: { ...film, fps: 25 }, tracks }, selector)
}

test('marks come back by their start, with the frame at their end', () => {
  const times = read([
    { startMs: 5000, endMs: 6000 },
    { startMs: 1039, endMs: 3000 },
  ]).map(({ startMs, endMs }) => [startMs, endMs])
  // 1039 ms is frame 25.975, cut to 25, so 1000 ms. The end is 25 + 1.961 × 25 = 74.025; one frame
  // more makes 75.025 × 40 = 3001 ms.
  expect(times).toEqual([
    [1000, 3001],
    [5000, 6040],
  ])
})

test('a rectangle is told in pixels of the film, and comes back where it was', () => {
  const [first] = read([{ startMs: 0, endMs: 1000 }], rectSelector)
  expect(first).toMatchObject({ x: 480, y: 270, width: 960, height: 540 })
  // 90 canvas pixels are 240 of the film, so x goes from 480 to 720. Half the height around the
  // same centre takes y from 270 to 405.
  const moved = { ...first, raw: { ...first.raw!, centerX: 90, scaleY: 50 } }
  const [again] = read([moved], rectSelector)
  expect(again).toMatchObject({ x: 720, y: 405, width: 960, height: 270, raw: moved.raw })
})

test('what is left alone stays as it was stored, and a rectangle without its frame gets one', () => {
  const selection = { startMs: 1000, endMs: 3000, x: 100, y: 50, width: 400, height: 300 }
  const line = place(selection)
  const item = line.list[0] as ImageTrackItem
  Object.assign(item, { id: 'a' }, covering(item, selection, canvas, film))
  // The item is copied, or the later change of `end` would reach the stored one too and go
  // unnoticed.
  const stored = [{ selection, item: { ...item } }]
  const readAgain = () =>
    readSelections(
      { setting: { ...film, fps: 25 }, tracks: withRectangles([line], canvas, film) },
      rectSelector,
      stored,
    )
  expect(readAgain()).toEqual([selection])
  // The end moves from frame 75 to 100, and (100 + 1) × 40 = 4040 ms.
  item.end += 25
  expect(readAgain()).toMatchObject([{ ...selection, endMs: 4040 }])
})
