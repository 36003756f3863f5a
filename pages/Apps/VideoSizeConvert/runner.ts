/** Brings a video to another size. */
import { pass, defineRunner } from '../../../app/task/defineRunner'
import {
  soundFilter,
  evenPicture,
  evenSize,
  filmInput,
  playable,
  videoFilter,
} from '../../../app/task/ffmpeg/arguments'
import { probeMedia, videoInfo, type VideoProbe } from '../../../app/task/ffmpeg/probe'
import { makeFile, type Watch } from '../../../app/task/ffmpeg/run'

interface Ask {
  video: string
  targetWidth: number
  targetHeight: number
  /** What becomes of the room that the picture leaves, or has too little of. */
  fillMode: 'black' | 'blur' | 'crop' | 'stretch'
}

interface Job {
  Prepare: VideoProbe
  Config: void
  Render: { file: string }
}

export const videoSizeConvert = defineRunner<Ask, Job>({
  biz: 'VideoSizeConvert',
  steps: {
    Prepare: ({ ask }) => videoInfo(ask.video),
    Config: pass,
    Render: async ({ ask, job, watch }) => ({ file: await VideoSizeConvertExecute(ask, job.Prepare, watch) }),
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { video: 'url' },
})

async function VideoSizeConvertExecute({ video, fillMode, ...ask }: Ask, source: VideoProbe, watch: Watch) {
  if (!(ask.targetWidth > 0 && ask.targetHeight > 0))
    throw new Error('Invalid target dimensions: width and height must be positive numbers')
  const size = { width: evenSize(ask.targetWidth), height: evenSize(ask.targetHeight) }
  const media = await probeMedia(video)
  const picture = videoFilter(...evenPicture(media), fit(fillMode, size), 'setsar=1')
  const args = [...filmInput(video, media), ...picture, ...soundFilter(media), ...playable]
  return makeFile('mp4', args, { ...watch, duration: source.duration })
}

function fit(mode: Ask['fillMode'], { width, height }: { width: number; height: number }) {
  const size = `${width}:${height}`
  const inside = `scale=${size}:force_original_aspect_ratio=decrease`
  const covering = `scale=${size}:force_original_aspect_ratio=increase,crop=${size}`
  const centered = '(W-w)/2:(H-h)/2'
  if (mode === 'crop') return covering
  if (mode === 'black') return `${inside},pad=${size}:(ow-iw)/2:(oh-ih)/2`
  if (mode !== 'blur') return `scale=${size}`
  return `split[a][b];[a]${covering},gblur=sigma=20[ground];[b]${inside}[whole];[ground][whole]overlay=${centered}`
}
