/** Measures and draws text items. */
import type { Rectangle } from '../../lib/rectangle'
import type { TextLook, TextTrackItem } from '../project'

/** Pixels around the text. */
const margin = 4
const lineSpacing = 1.2

/**
 * One context serves every measurement, so its font is set anew before each.
 */
const measure = new OffscreenCanvas(1, 1).getContext('2d')!

/**
 * Widths depend on the font the context has now. Splitting yields at least one line, so empty
 * content gives 0, not -Infinity.
 */
const widest = (context: OffscreenCanvasRenderingContext2D, lines: string[]) =>
  Math.max(...lines.map(line => context.measureText(line).width))

/** The room that a text takes at 100 %. */
export function measureTextSize({
  content,
  fontSize,
  fontFamily,
}: Pick<TextLook, 'content' | 'fontSize' | 'fontFamily'>) {
  measure.font = `${fontSize}px ${fontFamily}`
  const lines = content.split('\n')
  return {
    width: widest(measure, lines) + 2 * margin,
    height: lines.length * lineSpacing * fontSize + 2 * margin,
  }
}

export function drawText(context: OffscreenCanvasRenderingContext2D, item: TextTrackItem, { x, y }: Rectangle) {
  // The smaller scale counts, so letters are never distorted: 20 at 200 % by 100 % stays 20
  // pixels.
  const size = (item.fontSize * Math.min(item.scaleX, item.scaleY)) / 100
  const lineHeight = lineSpacing * size
  const lines = item.content.split('\n')
  // The player reuses this context. Without the restore, its next `fillRect` could clear the
  // picture in this text's colour.
  context.save()
  context.textBaseline = 'top'
  context.font = `${size}px ${item.fontFamily}`
  const height = lines.length * lineHeight
  if (item.textBackgroundColor) {
    context.fillStyle = item.textBackgroundColor
    context.beginPath()
    context.roundRect(x - margin, y - margin, widest(context, lines) + 2 * margin, height + 2 * margin, margin)
    context.fill()
  }
  Object.assign(context, { lineWidth: 4, strokeStyle: item.stroke, fillStyle: item.fill })
  // Half the spare line spacing goes above: one line of 20 pixels is 24 high and starts at y + 2.
  const top = y + (height - lines.length * size) / 2
  lines.forEach((line, index) => {
    // A canvas ignores an empty colour and would keep the earlier one, hence the check. Filling
    // afterwards covers the inner half of the outline.
    if (item.stroke) context.strokeText(line, x, top + index * lineHeight)
    context.fillText(line, x, top + index * lineHeight)
  })
  context.restore()
}
