/** Tasks for which the user marks parts of a video, while they wait. */
import { keepFile } from '../lib/hub'
import { defineRunner } from './defineRunner'
import { videoInfo, type VideoProbe } from './ffmpeg/probe'
import { aRange, type Range } from './ffmpeg/ranges'
import type { Watch } from './ffmpeg/run'
import { TaskType } from './row'

interface Job<Mark> {
  Prepare: VideoProbe
  Config: { times: Mark[] }
  Render: { file: string }
}

interface MarkedRunner<Ask, Mark> {
  biz: string
  /** What is marked: an example, by which answers of outside programs are judged. */
  mark?: Mark
  /** Answers the new video. */
  render(ask: Ask, times: Mark[], source: VideoProbe, watch: Watch): Promise<string>
  /** In a workflow the user looks at the video before the next node gets it. */
  isConfirmed?: boolean
}

export const defineMarkedRunner = <Ask extends { video: string }, Mark extends Range = Range>({
  biz,
  mark = aRange as Mark,
  render,
  isConfirmed,
}: MarkedRunner<Ask, Mark>) =>
  defineRunner<Ask, Job<Mark>>({
    biz,
    steps: {
      Prepare: ({ ask }) => videoInfo(ask.video),
      Config: { pause: 'msg.taskNotCompleteConfirm', lists: { times: mark }, work: () => ({ times: [] }) },
      async Render({ ask, job, watch }) {
        const file = await render(ask, job.Config.times, job.Prepare, watch)
        return { file: isConfirmed ? await keepFile(file) : file }
      },
      ...(isConfirmed && { RenderConfirm: { pause: 'msg.taskNotCompleteConfirmFinal', type: TaskType.System } }),
    },
    result: ({ Render }) => ({ url: Render.file }),
    outputs: { video: 'url' },
  })
