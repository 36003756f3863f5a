/**
 * Draws frames of videos. Without a graphics card a canvas takes ten times as long for the frame itself as for a copy of
 * its pixels, as long as what holds the copy is kept for the next frame. So whoever draws has a painter of their own.
 */
import type { VideoSample } from 'mediabunny'
import type { Rectangle } from '../../lib/rectangle'

export function createFramePainter() {
  const between = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
  let pixels = new ImageData(1, 1)

  return async (
    context: OffscreenCanvasRenderingContext2D,
    sample: VideoSample,
    { x, y, width, height }: Rectangle,
  ) => {
    // Copied pixels would lose the rotation.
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
}
