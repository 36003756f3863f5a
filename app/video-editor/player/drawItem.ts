/** Draws an item onto the canvas of the preview, as it looks at a frame of the timeline. */
import type { VideoSample } from 'mediabunny'
import { toRaw } from 'vue'
import { ImageClipDecoder } from '../decoder/ImageClipDecoder'
import { VideoClipDecoder } from '../decoder/VideoClipDecoder'
import { drawnRectangle, type Rectangle, type Size } from '../geometry'
import type { VisibleItem } from '../project'
import { selectorFrameColor } from '../selectorFrames'
import { drawText } from './text'

type Context = OffscreenCanvasRenderingContext2D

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
  const picture = await VideoClipDecoder.getFrame(
    item.source.id!,
    Math.max(1, frame - item.start + item.offsetL),
    isWanted,
  )
  if (!picture) return isWanted() ? 'exact' : 'missed'
  await drawSample(context, picture.sample, place)
  return picture.isExact ? 'exact' : 'near'
}

/** As thick on all sides, whatever its shape. */
function drawFrame(context: Context, color: string, { x, y, width, height }: Rectangle) {
  const thickness = 4
  context.strokeStyle = color
  context.lineWidth = thickness
  context.strokeRect(x + thickness / 2, y + thickness / 2, width - thickness, height - thickness)
}

/** Kept for the next frame: making them anew takes longer than all the rest. */
const between = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
let pixels = new ImageData(1, 1)

/** Without a graphics card a canvas takes ten times as long to draw the frame itself as these copies of its pixels. */
async function drawSample(context: Context, sample: VideoSample, { x, y, width, height }: Rectangle) {
  if (sample.rotation || sample.flip) return sample.draw(context, x, y, width, height)
  const { width: columns, height: rows } = sample.visibleRect
  if (pixels.width !== columns || pixels.height !== rows) {
    pixels = new ImageData(columns, rows)
    Object.assign(between.canvas, { width: columns, height: rows })
  }
  await sample.copyTo(pixels.data, { format: 'RGBX' })
  between.putImageData(pixels, 0, 0)
  context.drawImage(between.canvas, x, y, width, height)
}
