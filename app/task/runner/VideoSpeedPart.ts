/** Plays parts of a video faster, with an icon that says so. The user marks them while the task waits. */
import { defineRunner } from '../defineRunner'
import { keepVideo } from '../ffmpeg/keep'
import { joinParts, type Part } from '../ffmpeg/parts'
import { mediaDuration, videoInfo, type VideoProbe } from '../ffmpeg/probe'
import { joinRanges, rangesBetween, type Range } from '../ffmpeg/ranges'
import type { Watch } from '../ffmpeg/run'

interface Ask {
  video: string
  speed: number
}

interface Job {
  Prepare: VideoProbe
  Config: { times: Range[] }
  Render: { file: string }
}

export const videoSpeedPart = defineRunner<Ask, Job>({
  biz: 'VideoSpeedPart',
  steps: {
    Prepare: ({ ask }) => videoInfo(ask.video),
    Config: { pause: 'msg.taskNotCompleteConfirm', work: () => ({ times: [] }) },
    Render: async ({ ask, job, watch }) => ({ file: await videoSpeedPartExecute(ask, job.Config.times, watch) }),
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { video: 'url' },
})

async function videoSpeedPartExecute({ video, speed }: Ask, times: Range[], watch: Watch) {
  const end = await mediaDuration(video, true)
  const marked = joinRanges(times, end)
  if (!marked.length) return keepVideo(video, watch)
  const icon = await $mapi.app.extraPathResolve('common/image/speedUp.gif')
  const fast = marked.map((range): Part => (speed === 1 ? range : { ...range, speed: speed || 5, icon }))
  const parts = [...fast, ...rangesBetween(marked, end)].sort((one, other) => one.startMs - other.startMs)
  return joinParts(video, parts, watch)
}
