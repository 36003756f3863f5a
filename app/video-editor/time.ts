/** How the editor counts time: whole and broken frames of 40 ms, whatever the frame rate of the video. */
import { TimeUtil } from '../lib/time'

/** Frames a second. */
export const editorFrameRate = 25

const two = (number: number) => String(number).padStart(2, '0')

/** Hours, minutes, seconds and frames: "00:00:21:14". */
export function formatFrameTime(frames: number) {
  const seconds = Math.floor(frames / editorFrameRate)
  const parts = [seconds / 3600, (seconds / 60) % 60, seconds % 60].map(Math.floor)
  return [...parts, Math.round(frames % editorFrameRate)].map(two).join(':')
}

/** "01:05", from an hour on "01:02:05". A second that has begun counts whole. */
export const formatMsTime = (ms: number) => TimeUtil.secondsToTime(Math.ceil(ms / 1000))
