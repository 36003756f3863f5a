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

const longestSide = 720

/** The preview of a video needs no more pixels than this. */
export function fittedCanvas({ width, height }: Size): Size {
  const scale = Math.max(width, height) / longestSide
  return scale > 1 ? { width: Math.floor(width / scale), height: Math.floor(height / scale) } : { width, height }
}
