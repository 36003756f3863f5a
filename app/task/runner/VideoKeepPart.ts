/** Cuts parts out of a video, or keeps only them. The user marks them while the task waits. */
import { defineRunner } from '../defineRunner'
import { joinParts } from '../ffmpeg/parts'
import { mediaDuration, videoInfo, type VideoProbe } from '../ffmpeg/probe'
import { joinRanges, rangesBetween, type Range } from '../ffmpeg/ranges'
import type { Watch } from '../ffmpeg/run'

interface Ask {
  video: string
  action: 'remove' | 'keep'
}

interface Job {
  Prepare: VideoProbe
  Config: { times: Range[] }
  Render: { file: string }
}

export const videoKeepPart = defineRunner<Ask, Job>({
  biz: 'VideoKeepPart',
  steps: {
    Prepare: ({ ask }) => videoInfo(ask.video),
    Config: { pause: 'msg.taskNotCompleteConfirm', work: () => ({ times: [] }) },
    Render: async ({ ask, job, watch }) => ({ file: await videoKeepPartExecute(ask, job.Config.times, watch) }),
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { video: 'url' },
})

async function videoKeepPartExecute({ video, action }: Ask, times: Range[], watch: Watch) {
  const end = await mediaDuration(video, true)
  const marked = joinRanges(times, end)
  return joinParts(video, action === 'keep' ? marked : rangesBetween(marked, end), watch)
}
