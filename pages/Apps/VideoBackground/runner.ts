/** Lays a video on a picture, in a frame of its own. */
import { defineVideoRunner } from '../../../app/task/defineVideoRunner'
import type { VideoProbe } from '../../../app/task/ffmpeg/probe'
import type { Watch } from '../../../app/task/ffmpeg/run'
import { drawBackground, openImage } from '../../../app/task/frame/background'
import type { Draw } from '../../../app/task/frame/clip'
import { colorWithOpacity } from '../../../app/task/frame/color'
import { createCombinator, zentroWriteStream } from '../../../app/task/frame/combine'

/** Pixels of the output. */
export interface BackgroundLayout {
  /** How the picture fills the output, as `fitRect` knows it. */
  imageMode: string
  outputWidth: number
  outputHeight: number
  videoX: number
  videoY: number
  videoWidth: number
  videoHeight: number
  /** Half of the border covers the video. Without one its corners are square. */
  videoBorderWidth: number
  videoBorderColor: string
  /** Percent. */
  videoBorderOpacity: number
  videoBorderRadius: number
}

/** Where the forms begin: the whole video within a border. */
export const usualLayout: BackgroundLayout = {
  imageMode: 'cover',
  outputWidth: 1920,
  outputHeight: 1080,
  videoWidth: 1728,
  videoHeight: 972,
  videoX: 96,
  videoY: 54,
  videoBorderWidth: 30,
  videoBorderColor: '#FFFFFF',
  videoBorderOpacity: 50,
  videoBorderRadius: 30,
}

type Ask = BackgroundLayout & { video: string; image: string }

export const videoBackground = defineVideoRunner<Ask>({ biz: 'VideoBackground', render: videoBackgroundExecute })

async function videoBackgroundExecute({ video, image, ...layout }: Ask, _source: VideoProbe, watch: Watch) {
  const { outputWidth: width, outputHeight: height, videoX: x, videoY: y, videoWidth, videoHeight } = layout
  const picture = await openImage(image)
  try {
    const clips = [
      { video, place: { x, y, width: videoWidth, height: videoHeight } },
      { pictures: [{ start: 0, draw: drawSurroundings(picture, layout) }] },
    ]
    return await zentroWriteStream(createCombinator({ width, height }, clips), watch)
  } finally {
    picture.close()
  }
}

/** Everything but the video, for which it leaves a hole. A preview may have no picture yet. */
export const drawSurroundings =
  (image: ImageBitmap | undefined, layout: BackgroundLayout): Draw =>
  context => {
    const { videoBorderWidth: border, videoBorderRadius: radius } = layout
    const trace = (radius: number) => {
      context.beginPath()
      context.roundRect(layout.videoX, layout.videoY, layout.videoWidth, layout.videoHeight, radius)
    }
    const output = { width: layout.outputWidth, height: layout.outputHeight }
    if (image) drawBackground(image, output, layout.imageMode)(context)
    context.globalCompositeOperation = 'destination-out'
    trace(border < 1 ? 0 : radius)
    context.fill()
    context.globalCompositeOperation = 'source-over'
    if (border <= 0) return
    trace(radius)
    context.lineWidth = border
    context.strokeStyle = colorWithOpacity(layout.videoBorderColor, layout.videoBorderOpacity / 100)
    context.stroke()
  }
