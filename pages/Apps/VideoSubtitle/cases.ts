import type { ToolCases } from '../../../test/cases'

export const needsWindow = true

const subtitle = 'words.srt'

export const cases: ToolCases = [
  [{ video: 'plain.mp4', subtitle }, 'h264 320x180 + aac, 2 s'],
  [{ video: 'upright.mp4', subtitle }, 'h264 180x320 + aac, 2 s'],
  [{ video: 'silent.mp4', subtitle }, 'h264 320x180 + aac, 2 s'],
  [{ video: 'varying.mp4', subtitle }, 'h264 320x180 + aac, 2 s'],
  [{ video: 'odd.avi', subtitle }, 'h264 322x182 + aac, 2 s'],
  [{ video: `"it's" 数字人 & $(x) %d.mp4`, subtitle }, 'h264 320x180 + aac, 2 s'],
  [{ video: 'sound only.mp4', subtitle }, 'error.noPicture'],
  [{ video: 'one frame.mp4', subtitle }, 'error.subtitlesBehindEnd'],
  [{ video: 'plain.mp4', subtitle: 'broken.mp4' }, 'error.noSubtitles'],
  [{ video: 'plain.mp4', subtitle: 'deleted.mp4' }, 'error.fileNotFound'],
]
