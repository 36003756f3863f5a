/** Pictures behind a video. Runners and previews draw the same. */
import { Fault } from '../../../contract/fault'
import type { Rectangle, Size } from '../../lib/rectangle'
import type { Draw } from './clip'

/** "cover" fills the frame and cuts off what stands over, "contain" shows the whole picture, all else stretches it. */
export function fitRect({ width, height }: Size, frame: Size, mode: string): Rectangle {
  const scales = [frame.width / width, frame.height / height]
  const scale = mode === 'cover' ? Math.max(...scales) : Math.min(...scales)
  const isStretched = !['cover', 'contain'].includes(mode)
  const size = isStretched ? frame : { width: width * scale, height: height * scale }
  return { x: (frame.width - size.width) / 2, y: (frame.height - size.height) / 2, ...size }
}

export async function openImage(path: string) {
  const stream = await $mapi.file.readStream(path)
  try {
    return await createImageBitmap(await new Response(stream).blob())
  } catch (error) {
    throw new Fault(`Failed to initialize image clip: ${error}`)
  }
}

export const drawBackground =
  (image: ImageBitmap, frame: Size, mode: string): Draw =>
  context => {
    const { x, y, width, height } = fitRect(image, frame, mode)
    context.fillStyle = 'black'
    context.fillRect(0, 0, frame.width, frame.height)
    context.drawImage(image, x, y, width, height)
  }
