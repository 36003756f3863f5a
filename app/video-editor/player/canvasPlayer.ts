/** Shows one composed picture after another. While one is in the making only the newest of the later ones waits. */
import type { Size } from '../../lib/rectangle'
import type { VisibleItem } from '../project'
import { drawItem, type Drawn } from './drawItem'

interface Scene {
  /** From the one at the bottom to the one on top. */
  items: VisibleItem[]
  canvas: Size
  frame: number
}

/** A canvas that is given its size once more loses its picture, and time. */
function fit(canvas: HTMLCanvasElement | OffscreenCanvas, { width, height }: Size) {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
}

export function createCanvasPlayer(target: HTMLCanvasElement) {
  const shown = target.getContext('2d', { alpha: false })!
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
  let next: Scene | null = null
  let isDrawing = false

  /** What the user sees changes only when the whole picture is there. */
  async function draw({ items, canvas, frame }: Scene) {
    fit(context.canvas, canvas)
    context.fillRect(0, 0, canvas.width, canvas.height)
    const drawn: Drawn[] = []
    for (const item of items) drawn.push(await drawItem(context, item, canvas, frame, () => !next))
    if (drawn.includes('missed')) return true
    fit(target, canvas)
    shown.drawImage(context.canvas, 0, 0)
    return !drawn.includes('near')
  }

  return async (scene: Scene) => {
    next = scene
    if (isDrawing) return
    isDrawing = true
    try {
      while (next) {
        const scene: Scene = next
        next = null
        // Where a frame cannot be decoded the last picture stays.
        const isDone = await draw(scene).catch(() => true)
        if (!isDone) next ??= scene
      }
    } finally {
      isDrawing = false
    }
  }
}
