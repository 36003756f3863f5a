/** How large the timeline is drawn: ten steps, from 10 pixels for six seconds to 100 pixels for a frame. */
import { editorFrameRate, formatMsTime } from './time'

const [frame, second, sixSeconds] = [1, editorFrameRate, 6 * editorFrameRate]

/** Frames between two ticks of the ruler, and pixels. */
const steps = [
  [sixSeconds, 10],
  [sixSeconds, 25],
  [sixSeconds, 40],
  [second, 10],
  [second, 20],
  [second, 40],
  [second, 80],
  [frame, 10],
  [frame, 20],
  [frame, 50],
  [frame, 100],
]

/** Pixels from the left edge of a line to frame 0. */
export const lineStart = 10

const stepOf = (trackScale: number) => steps[trackScale / 10] ?? steps[10]

export const frameToPixel = (trackScale: number, frames: number) => {
  const [unit, pixels] = stepOf(trackScale)
  return (frames * pixels) / unit
}

/** The nearest frame. */
export const pixelToFrame = (trackScale: number, pixels: number) => Math.round(pixels / frameToPixel(trackScale, 1))

/** Frames between short ticks and between long ones, and whether each frame has its number. */
export function rulerTicks(trackScale: number) {
  const [short] = stepOf(trackScale)
  return { short, long: short === frame ? second : short * 10, hasFrames: trackScale > 80 }
}

export const rulerLabel = (frames: number) => formatMsTime((frames / editorFrameRate) * 1000)
