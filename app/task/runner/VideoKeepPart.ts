/** Cuts parts out of a video, or keeps only them. */
import { defineMarkedRunner } from '../defineMarkedRunner'
import { joinParts } from '../ffmpeg/parts'
import { mediaDuration } from '../ffmpeg/probe'
import { joinRanges, rangesBetween } from '../ffmpeg/ranges'

interface Ask {
  video: string
  action: 'remove' | 'keep'
}

export const videoKeepPart = defineMarkedRunner<Ask>({
  biz: 'VideoKeepPart',
  async render({ video, action }, times, _source, watch) {
    const end = await mediaDuration(video, true)
    const marked = joinRanges(times, end)
    return joinParts(video, action === 'keep' ? marked : rangesBetween(marked, end), watch)
  },
})
