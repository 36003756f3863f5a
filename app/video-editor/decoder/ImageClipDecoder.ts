/** Still and animated pictures, decoded whole: drawing one is then a look-up. */
import { Fault } from '../../../contract/fault'
import { createClips, type Clip } from './clips'

interface ImageClip extends Clip {
  /** An animated picture has one for each frame of the editor, and begins again after the last. */
  frames: CanvasImageSource[]
}

/** How long a still picture is shown, in seconds. */
const stillDuration = 5

const clips = createClips<ImageClip>(async ({ address, format }) => {
  const blob = await (await fetch(address)).blob()
  if (format === 'image/gif') return decodeGif(blob)
  return still(format === 'image/svg+xml' ? await drawSvg(address) : await createImageBitmap(blob))
})

export const ImageClipDecoder = {
  ...clips,
  /** Nothing for an id that was never decoded. */
  async getFrame(id: string, frame: number) {
    const clip = await clips.get(id)
    return clip?.frames[frame % clip.frames.length]
  },
}

const still = (picture: ImageBitmap | OffscreenCanvas): ImageClip => ({
  frames: [picture],
  meta: { duration: stillDuration, width: picture.width, height: picture.height },
  destroy: () => 'close' in picture && picture.close(),
})

/** The browser makes no bitmap of an SVG file. */
async function drawSvg(address: string) {
  const image = new Image()
  image.src = address
  await image.decode()
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
  const context = canvas.getContext('2d')
  if (!context) throw new Fault('get canvas context failed')
  context.drawImage(image, 0, 0)
  return canvas
}

async function decodeGif(blob: Blob): Promise<ImageClip> {
  const decoder = new ImageDecoder({ data: await blob.arrayBuffer(), type: 'image/gif' })
  await decoder.tracks.ready
  const frames: VideoFrame[] = []
  for (let frameIndex = 0; frameIndex < (decoder.tracks.selectedTrack?.frameCount ?? 1); frameIndex++)
    frames.push((await decoder.decode({ frameIndex })).image)
  const [{ displayWidth: width, displayHeight: height }] = frames
  const microseconds = frames.reduce((sum, frame) => sum + (frame.duration || 100_000), 0)
  return {
    frames,
    meta: { width, height, duration: frames.length === 1 ? stillDuration : microseconds / 1e6 },
    destroy() {
      for (const frame of frames) frame.close()
      decoder.close()
    },
  }
}
