/** Draws frames and arrows over a video, where the user has marked something. */
import { defineMarkedRunner } from '../defineMarkedRunner'
import { keepVideo } from '../ffmpeg/keep'
import { createCombinator, zentroWriteStream } from '../frame/combine'
import { defaultMarkLook, markClip, type MarkLook } from '../frame/mark'
import { fitRectangles, type TimedRectangle } from '../frame/rectangles'

type Ask = MarkLook & { video: string }

export const videoMark = defineMarkedRunner<Ask, TimedRectangle>({
  biz: 'VideoMark',
  isConfirmed: true,
  async render({ video, ...look }, times, source, watch) {
    const marks = fitRectangles(times, source)
    if (!marks.length) return keepVideo(video, watch)
    const clips = [{ video }, markClip(marks, source, { ...defaultMarkLook, ...look })]
    return zentroWriteStream(createCombinator(source, clips), watch)
  },
})
