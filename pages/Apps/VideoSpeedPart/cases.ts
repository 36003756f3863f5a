import type { ToolCases } from '../../../test/cases'

const all = { times: [{ startMs: 0, endMs: 2000 }] }

export const cases: ToolCases = [
  [{ video: 'beats.mp4', speed: 5 }, 'h264 64x36 + aac, 6 s', { times: [{ startMs: 2000, endMs: 7000 }] }],
  [{ video: 'upright.mp4', speed: 2 }, 'h264 180x320 + aac, 1 s', all],
  [{ video: 'silent.mp4', speed: 2 }, 'h264 320x180, 1 s', all],
  [{ video: 'odd.avi', speed: 2 }, 'h264 322x182 + aac, 1 s', all],
  [{ video: `"it's" 数字人 & $(x) %d.mp4`, speed: 2 }, 'h264 320x180 + aac, 2 s', { times: [] }],
]
