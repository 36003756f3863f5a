/** Cuts parts out of a video, or keeps only them. */
import { defineMarkedRunner } from '../../../app/task/defineMarkedRunner'
import { cutVideo } from '../../../app/task/ffmpeg/cut/cut'
import { mediaDuration } from '../../../app/task/ffmpeg/probe'
import { joinRanges, rangesBetween } from '../../../app/task/ffmpeg/ranges'

interface Ask {
  video: string
  action: 'remove' | 'keep'
}

export const videoKeepPart = defineMarkedRunner<Ask>({
  biz: 'VideoKeepPart',
  async render({ video, action }, times, _source, watch) {
    const end = await mediaDuration(video, true)
    const marked = joinRanges(times, end)
    return cutVideo(video, action === 'keep' ? marked : rangesBetween(marked, end), watch, ['h264', 'hevc'])
  },
})
