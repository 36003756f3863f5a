/** Cuts parts out of a video, or keeps only them. The user marks them while the task waits. */
import { Fault } from '../../../contract/fault'
import { defineRunner } from '../defineRunner'
import { concatVideos, concatVideosCopy, cutSegment, cutSegmentCopy } from '../ffmpeg/convert'
import { isKeyFrame, mediaDuration, videoInfo, type VideoProbe } from '../ffmpeg/probe'
import type { Watch } from '../ffmpeg/run'

interface Range {
  startMs: number
  endMs: number
}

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
  const parts = action === 'keep' ? marked : rangesBetween(marked, end)
  if (!parts.length) throw new Fault('No segments to process')
  return joinParts(video, parts, watch)
}

/** The film is copied where that is possible, and encoded again where a part begins between two key frames. */
async function joinParts(video: string, parts: Range[], { signal, onProgress }: Watch) {
  const areKeyFrames = await Promise.all(parts.map(({ startMs }) => isKeyFrame(video, startMs)))
  const canCopy = $mapi.file.ext(video) === 'mp4' && areKeyFrames.every(Boolean)
  const [cut, join] = canCopy ? [cutSegmentCopy, concatVideosCopy] : [cutSegment, concatVideos]
  const length = ({ startMs, endMs }: Range) => endMs - startMs
  // Joining takes about as long as all the cuts.
  const total = 2 * parts.reduce((sum, part) => sum + length(part), 0)
  const files: string[] = []
  let done = 0
  const share = (size: number) => {
    const from = done
    done += size
    return { signal, onProgress: (part: number) => onProgress?.((from + part * size) / total) }
  }
  try {
    for (const part of parts) files.push(await cut(video, part.startMs, part.endMs, share(length(part))))
    return await join(files, share(total / 2))
  } finally {
    await $mapi.file.clean(files)
  }
}

/** In their order, without what lies behind the end; those that overlap are one. */
export function joinRanges(times: Range[], end: number) {
  const joined: Range[] = []
  for (const { startMs, endMs } of [...times].sort((one, other) => one.startMs - other.startMs)) {
    const last = joined.at(-1)
    const range = { startMs: Math.max(0, startMs), endMs: Math.min(endMs, end) }
    if (last && range.startMs <= last.endMs) last.endMs = Math.max(last.endMs, range.endMs)
    else if (range.startMs < range.endMs) joined.push(range)
  }
  return joined
}

export function rangesBetween(ranges: Range[], end: number) {
  const edges = [0, ...ranges.flatMap(({ startMs, endMs }) => [startMs, endMs]), end]
  const between: Range[] = []
  for (let i = 0; i < edges.length; i += 2)
    if (edges[i] < edges[i + 1]) between.push({ startMs: edges[i], endMs: edges[i + 1] })
  return between
}
