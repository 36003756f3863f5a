/** Replaces the green, or any other one colour, behind what a video shows by a picture. */
import { defineVideoRunner } from '../../../app/task/defineVideoRunner'
import type { VideoProbe } from '../../../app/task/ffmpeg/probe'
import type { Watch } from '../../../app/task/ffmpeg/run'
import { drawBackground, fitRect, openImage } from '../../../app/task/frame/background'
import { keyFilters, type Key } from '../../../app/task/frame/chromaKey'
import { createCombinator, zentroWriteStream } from '../../../app/task/frame/combine'

export interface Keying extends Key {
  /** How the picture fills the output, as `fitRect` knows it. */
  imageMode: string
  /** Pixels; 0 follows the video. */
  outputWidth: number
  outputHeight: number
}

type Ask = Partial<Keying> & { video: string; image: string }

export const videoBackgroundReplace = defineVideoRunner<Ask>({
  biz: 'VideoBackgroundReplace',
  render: videoBackgroundReplaceExecute,
})

async function videoBackgroundReplaceExecute({ video, image, ...ask }: Ask, source: VideoProbe, watch: Watch) {
  const size = { width: ask.outputWidth || source.width, height: ask.outputHeight || source.height }
  const key = { keyColor: ask.keyColor || '#00FF00', similarity: ask.similarity ?? 0.3, blend: ask.blend ?? 0.1 }
  const picture = await openImage(image)
  try {
    const clips = [
      { pictures: [{ start: 0, draw: drawBackground(picture, size, ask.imageMode || 'cover') }] },
      { video, place: fitRect(source, size, 'contain'), filters: keyFilters(key) },
    ]
    return await zentroWriteStream(createCombinator(size, clips), watch)
  } finally {
    picture.close()
  }
}
