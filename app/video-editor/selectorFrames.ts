/** The frames with which the user marks a part of a video: in its picture, or only in its time. */
import type { TrackItemOption, TrackItemSource } from './project'

export type SelectorFrame = 'RectSelector' | 'TimeRangeSelector'

const colors: Record<SelectorFrame, string> = { RectSelector: '#FF0000', TimeRangeSelector: '#00FF00' }

/** Nothing for any other picture. */
export const selectorFrameColor = ({ id }: TrackItemSource) => colors[id as SelectorFrame]

export const selectorFrameOptions: Record<SelectorFrame, TrackItemOption> = {
  RectSelector: { initScale: 0.5, trackerNameType: 'duration' },
  TimeRangeSelector: { trackerNameType: 'duration', positionLocked: true, sizeLocked: true, initScale: 0.9 },
}

/** Pixels. */
const side = 1000

/** All frames of a kind share one picture. */
export const selectorFrameSource = (kind: SelectorFrame): TrackItemSource => ({
  id: kind,
  name: `${kind}.svg`,
  format: 'image/svg+xml',
  width: side,
  height: side,
  url: `data:image/svg+xml;base64,${btoa(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}">` +
      `<rect x="5" y="5" width="${side - 10}" height="${side - 10}" fill="none" stroke="${colors[kind]}" stroke-width="10"/></svg>`,
  )}`,
})
