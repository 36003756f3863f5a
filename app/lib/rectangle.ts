/** Sizes of pictures, and places in them, in pixels. */

export interface Size {
  width: number
  height: number
}

/** `x` and `y` are the corner at the top left. */
export interface Rectangle extends Size {
  x: number
  y: number
}
