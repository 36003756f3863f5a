/** Draws an item onto the canvas of the preview, as it looks at a frame of the timeline. */
import { toRaw } from 'vue'
import { createFramePainter } from '../decoder/framePainter'
import { ImageClipDecoder } from '../decoder/ImageClipDecoder'
import { VideoClipDecoder } from '../decoder/VideoClipDecoder'
import type { Rectangle, Size } from '../../lib/rectangle'
import { drawnRectangle } from '../geometry'
import type { VisibleItem } from '../project'
import { selectorFrameColor } from '../selectorFrames'
import { drawText } from './text'

type Context = OffscreenCanvasRenderingContext2D

const paintFrame = createFramePainter()

/** The picture is there, is one on the way to it, or did not come before another was wanted. */
export type Drawn = 'exact' | 'near' | 'missed'

export async function drawItem(
  context: Context,
  shown: VisibleItem,
  canvas: Size,
  frame: number,
  isWanted: () => boolean,
): Promise<Drawn> {
  const item = toRaw(shown)
  const place = drawnRectangle(item, canvas)
  if (item.type === 'text') drawText(context, item, place)
  const frameColor = selectorFrameColor(item.source)
  if (frameColor) drawFrame(context, frameColor, place)
  else if (item.type === 'image') {
    const picture = await ImageClipDecoder.getFrame(item.source.id!, Math.max(0, Math.floor(frame - item.start)))
    if (picture) context.drawImage(picture, place.x, place.y, place.width, place.height)
  }
  if (item.type !== 'video') return 'exact'
  const picture = await VideoClipDecoder.getFrame(item.source.id!, frame - item.start + item.offsetL, isWanted)
  if (!picture) return isWanted() ? 'exact' : 'missed'
  await paintFrame(context, picture.sample, place)
  return picture.isExact ? 'exact' : 'near'
}

/** As thick on all sides, whatever its shape, and on an upright video as on any other: all are shown at the same height. */
function drawFrame(context: Context, color: string, { x, y, width, height }: Rectangle) {
  const thickness = context.canvas.height / 100
  context.strokeStyle = color
  context.lineWidth = thickness
  context.strokeRect(x + thickness / 2, y + thickness / 2, width - thickness, height - thickness)
}
