/** What a combination is made of. */
import type { Rectangle } from '../../lib/rectangle'

/** A layer, which says what it shows. Without a place it fills the output. */
export type FrameClip = VideoClip | PictureClip

export interface VideoClip {
  /** Its sound is heard, and the combination is as long as it. */
  video: string
  /** In the output, in its pixels. */
  place?: Rectangle
  /** What ffmpeg does with each frame, once that has the size of its place. */
  filters?: string[]
}

export interface PictureClip {
  /** The first begins at 0, and each stays until the next. */
  pictures: TimedPicture[]
  place?: Rectangle
}

export interface TimedPicture {
  /** Microseconds. */
  start: number
  /** Without it there is nothing to see. Pictures drawn by the same function are one. */
  draw?: Draw
}

export type Draw = (context: OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D) => void
