/** What the user marks on a video, as tasks store it. */
import type { TextKey } from '../lang'
import { outputRectangle, type Rectangle, type Size } from './geometry'
import type { EditorMode } from './pageState'
import type { Geometry, ImageTrackItem, TrackItemSource, TrackLineData } from './project'
import type { SelectorFrame } from './selectorFrames'
import { editorFrameRate } from './time'

export interface TimeRangeSelection {
  startMs: number
  endMs: number
  /** Where the frame lay in the editor, so that it can be shown there again. */
  raw?: Geometry
}

/** The rectangle is in pixels of the video. */
export interface RectSelection extends TimeRangeSelection, Rectangle {}

/** One way to mark a video. */
export interface Selector {
  title: TextKey
  mode: EditorMode
  frame: SelectorFrame
  hasRectangle: boolean
  /** Under this name what was not confirmed is kept on this computer. */
  draft?: string
}

export const rectSelector: Selector = {
  title: 'videoEditor.rectanglesTitle',
  mode: 'rectsSelector',
  frame: 'RectSelector',
  hasRectangle: true,
  draft: 'VideoEditorRectListSelectorDialog.Data',
}

export const timeRangeSelector: Selector = {
  title: 'videoEditor.timeRangesTitle',
  mode: 'timeRangesSelector',
  frame: 'TimeRangeSelector',
  hasRectangle: false,
}

/** Whole milliseconds; a hair below one is that one. */
const toMs = (frames: number) => Math.floor((frames / editorFrameRate) * 1000)

export const frameOf = ({ startMs, endMs, raw }: TimeRangeSelection): TrackItemSource => ({
  ...raw,
  start: Math.floor((startMs * editorFrameRate) / 1000),
  duration: (endMs - startMs) / 1000,
})

/** All that is marked, by its start. The frame at the end of an item is still seen, so it belongs to it. */
export function readSelections(lines: TrackLineData[], canvas: Size, factor: number, { hasRectangle }: Selector) {
  const items = lines.flatMap(({ list }) => list.filter((item): item is ImageTrackItem => item.type === 'image'))
  return items
    .map(item => {
      const { centerX, centerY, scaleX, scaleY, width, height } = item
      return {
        startMs: toMs(item.start),
        endMs: toMs(item.end + 1),
        ...(hasRectangle && outputRectangle(item, canvas, factor)),
        raw: { centerX, centerY, scaleX, scaleY, width, height },
      }
    })
    .sort((one, other) => one.startMs - other.startMs)
}
