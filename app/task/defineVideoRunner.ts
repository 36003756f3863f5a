/** Tasks that make a new video of another one in a single step. */
import { defineRunner } from './defineRunner'
import { videoInfo, type VideoProbe } from './ffmpeg/probe'
import type { Watch } from './ffmpeg/run'

interface Job {
  Prepare: VideoProbe
  Render: { file: string }
}

interface VideoRunner<Ask> {
  biz: string
  /** Answers the new video. */
  render(ask: Ask, source: VideoProbe, watch: Watch): Promise<string>
}

export const defineVideoRunner = <Ask extends { video: string }>({ biz, render }: VideoRunner<Ask>) =>
  defineRunner<Ask, Job>({
    biz,
    steps: {
      Prepare: ({ ask }) => videoInfo(ask.video),
      Render: async ({ ask, job, watch }) => ({ file: await render(ask, job.Prepare, watch) }),
    },
    result: ({ Render }) => ({ url: Render.file }),
    outputs: { video: 'url' },
  })
