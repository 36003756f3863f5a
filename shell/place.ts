/** Where windows stand on the screen. */
import type { Bounds, Display, Point, Size } from './types'

/** Where a window of this size stands in the middle of another one, or of a display. */
export const middleOf = (outer: Bounds, { width, height }: Size): Point => ({
  x: Math.round(outer.x + (outer.width - width) / 2),
  y: Math.round(outer.y + (outer.height - height) / 2),
})

/** In the middle of the first display. */
export const centred = (size: Size, displays: Display[]) => middleOf(displays[0]!.workArea, size)
