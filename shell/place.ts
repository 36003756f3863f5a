/** Where windows stand on the screen. */
import type { Bounds, Display, Point, Size } from './types'

/** Where a window of this size stands in the middle of another one, or of a display. */
export const middleOf = (outer: Bounds, { width, height }: Size): Point => ({
  x: Math.round(outer.x + (outer.width - width) / 2),
  y: Math.round(outer.y + (outer.height - height) / 2),
})

/** How far the point lies outside of the display. */
const away = ({ x, y }: Point, { bounds }: Display) =>
  Math.hypot(
    Math.max(bounds.x - x, 0, x - bounds.x - bounds.width + 1),
    Math.max(bounds.y - y, 0, y - bounds.y - bounds.height + 1),
  )

/** The display at this point, or the nearest one. */
export const displayAt = (point: Point, displays: Display[]) =>
  displays.reduce((nearest, display) => (away(point, display) < away(point, nearest) ? display : nearest))

/** The display on which the middle of the window lies. */
export const displayOf = (bounds: Bounds, displays: Display[]) =>
  displayAt(middleOf(bounds, { width: 0, height: 0 }), displays)

/** Whether the mouse can take the window there by the middle of its title bar. */
export const isInReach = ({ x, y, width }: Bounds, display: Display) =>
  away({ x: x + width / 2, y: y + 20 }, display) === 0

/** As much of the size as there is room for. */
export const fitting = (size: Size, room: Size): Size => ({
  width: Math.min(size.width, room.width),
  height: Math.min(size.height, room.height),
})
