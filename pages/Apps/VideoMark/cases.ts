import type { ToolCases } from '../../../test/cases'

export const needsWindow = true

const marked = { times: [{ startMs: 0, endMs: 2000, x: 20, y: 20, width: 100, height: 50 }] }
const outside = { times: [{ startMs: 0, endMs: 2000, x: 400, y: 20, width: 100, height: 50 }] }

export const cases: ToolCases = [
  [{ video: 'plain.mp4', borderStyle: 'dashed' }, 'h264 320x180 + aac, 2 s', marked],
  [{ video: 'upright.mp4' }, 'h264 180x320 + aac, 2 s', marked],
  [{ video: `"it's" 数字人 & $(x) %d.mp4` }, 'h264 320x180 + aac, 2 s', { times: [] }],
  [{ video: 'silent.mp4' }, 'h264 320x180, 2 s', outside],
  [{ video: 'sound only.mp4' }, 'error.noPicture'],
]
