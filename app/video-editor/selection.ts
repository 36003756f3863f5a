/** What the user marks on a video, as tasks store it. */
import type { TextKey } from '../lang'
import type { Rectangle } from '../lib/rectangle'
import type { EditorMode } from './pageState'
import type { Geometry, ImageTrackItem, TrackItemSource, VideoEditorProject } from './project'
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

export const isRectangle = (selection: TimeRangeSelection): selection is RectSelection => 'width' in selection

/** One way to mark a video. */
export interface Selector {
  title: TextKey
  mode: EditorMode
  frame: SelectorFrame
  /** Under this name what was not confirmed is kept on this computer. */
  draft?: string
}

export const rectSelector: Selector = {
  title: 'videoEditor.rectanglesTitle',
  mode: 'rectsSelector',
  frame: 'RectSelector',
  draft: 'VideoEditorRectListSelectorDialog.Data',
}

export const timeRangeSelector: Selector = {
  title: 'videoEditor.timeRangesTitle',
  mode: 'timeRangesSelector',
  frame: 'TimeRangeSelector',
}

/** Whole milliseconds; a hair below one is that one. */
const toMs = (frames: number) => Math.floor((frames / editorFrameRate) * 1000)

export const frameOf = ({ startMs, endMs, raw }: TimeRangeSelection): TrackItemSource => ({
  ...raw,
  start: Math.floor((startMs * editorFrameRate) / 1000),
  duration: (endMs - startMs) / 1000,
})

/** What was marked before, and the item that shows it, as it was at first. */
export interface Stored {
  selection: TimeRangeSelection
  item: ImageTrackItem
}

const places = ['start', 'end', 'centerX', 'centerY', 'scaleX', 'scaleY'] as const

/**
 * All that is marked, by its start. The frame at the end of an item is still seen, so it belongs to it. What the user has
 * left alone stays as it was stored: else it would be a frame longer each time the dialog is confirmed.
 */
export function readSelections(
  { tracks }: VideoEditorProject,
  { mode }: Selector,
  stored: Stored[] = [],
): TimeRangeSelection[] {
  const items = tracks.flatMap(({ list }) => list.filter((item): item is ImageTrackItem => item.type === 'image'))
  return items
    .map(item => {
      const known = stored.find(({ item: { id } }) => id === item.id)
      if (known && places.every(place => item[place] === known.item[place])) return known.selection
      const { start, end, rect, centerX, centerY, scaleX, scaleY, width, height } = item
      return {
        startMs: toMs(start),
        endMs: toMs(end + 1),
        ...(mode === 'rectsSelector' && rect),
        raw: { centerX, centerY, scaleX, scaleY, width, height },
      }
    })
    .sort((one, other) => one.startMs - other.startMs)
}
