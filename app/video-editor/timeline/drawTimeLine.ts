/** Draws the stretch of the ruler that is in sight. */
import { frameToPixel, lineStart, rulerLabel, rulerTicks } from '../zoom'

const height = 20

interface View {
  /** Pixels that are scrolled out of sight, and those in sight. */
  left: number
  width: number
  trackScale: number
  selected?: { start: number; end: number }
}

export function drawTimeLine(canvas: HTMLCanvasElement, { left, width, trackScale, selected }: View) {
  const ratio = devicePixelRatio
  // Setting the size also resets the context, so the scale below does not add up from one drawing
  // to the next.
  canvas.width = Math.round(width * ratio)
  canvas.height = height * ratio
  canvas.style.width = `${width}px`
  const context = canvas.getContext('2d')!
  const style = getComputedStyle(canvas)
  // A canvas colour cannot hold `var()`, so custom properties are read from the computed style.
  const color = (name: string) => style.getPropertyValue(name)
  // From a frame to a pixel within the stretch in sight.
  const place = (frame: number) => frameToPixel(trackScale, frame) + lineStart - left
  context.scale(ratio, ratio)
  context.font = `11px ${style.fontFamily}`
  context.textBaseline = 'middle'

  if (selected) {
    context.fillStyle = color('--line-field')
    context.fillRect(place(selected.start), 0, place(selected.end) - place(selected.start), 7)
  }

  const { short, long, hasFrames } = rulerTicks(trackScale)
  // Starts at the last long tick at or before the left edge, so a label partly scrolled out is
  // still drawn. If long ticks are 100 pixels apart and 250 are hidden, it begins with the second
  // after zero.
  const first = Math.max(0, Math.floor((left - lineStart) / frameToPixel(trackScale, long))) * long
  for (let frame = first; place(frame) < width; frame += short) {
    const x = Math.round(place(frame))
    const isLong = frame % long === 0
    context.fillStyle = color(isLong ? '--ink-2' : '--ink-3')
    context.fillRect(x, 0, 1, isLong ? 13 : 6)
    if (isLong) context.fillText(rulerLabel(frame), x + 5, 12)
    else if (hasFrames) context.fillText(`${String(frame % long).padStart(2, '0')}f`, x + 4, 12)
  }
}
