/** Plays a whole video faster or slower. */
import { pass, defineRunner } from '../defineRunner'
import { atSpeed, playable } from '../ffmpeg/arguments'
import { probeMedia, videoInfo, type VideoProbe } from '../ffmpeg/probe'
import { makeFile, type Watch } from '../ffmpeg/run'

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
    Render: async ({ ask, job, watch }) => ({ file: await videoSpeedExecute(ask, job.Prepare, watch) }),
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { video: 'url' },
})

async function videoSpeedExecute(ask: Ask, source: VideoProbe, watch: Watch) {
  const speed = ask.speed || 1
  const args = ['-i', ask.video, ...atSpeed(speed, await probeMedia(ask.video)), ...playable]
  return makeFile('mp4', args, { ...watch, duration: source.duration / speed })
}
