/** Plays a whole video faster or slower. */
import { pass, defineRunner } from '../../../app/task/defineRunner'
import { changeSpeed } from '../../../app/task/ffmpeg/convert'
import { videoInfo, type VideoProbe } from '../../../app/task/ffmpeg/probe'

interface Ask {
  video: string
  speed: number
}

interface Job {
  Prepare: VideoProbe
  Config: void
  Render: { file: string }
}

export const videoSpeed = defineRunner<Ask, Job>({
  biz: 'VideoSpeed',
  steps: {
    Prepare: ({ ask }) => videoInfo(ask.video),
    Config: pass,
    async Render({ ask, job, watch }) {
      const speed = ask.speed || 1
      const duration = job.Prepare.duration / speed
      return { file: await changeSpeed(ask.video, speed, { ...watch, duration }) }
    },
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { video: 'url' },
})
