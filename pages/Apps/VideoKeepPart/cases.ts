import type { ToolCases } from '../../../test/cases'

const marked = { times: [{ startMs: 500, endMs: 1000 }] }
const many = { times: [1000, 3000, 5000, 7000].map(startMs => ({ startMs, endMs: startMs + 250 })) }

export const cases: ToolCases = [
  [{ video: 'long.mp4', action: 'keep' }, 'h264 1280x720 + aac, 3 s', { times: [{ startMs: 1000, endMs: 4000 }] }],
  [{ video: 'plain.mp4', action: 'remove' }, 'h264 320x180 + aac, 2 s', marked],
  [{ video: 'upright.mp4', action: 'remove' }, 'h264 180x320 + aac, 2 s', marked],
  [{ video: 'silent.mp4', action: 'keep' }, 'h264 320x180, 1 s', { times: [{ startMs: 0, endMs: 1000 }] }],
  [{ video: `"it's" 数字人 & $(x) %d.mp4`, action: 'remove' }, 'h264 320x180 + aac, 2 s', { times: [] }],
  [{ video: 'chapters.mp4', action: 'keep' }, 'h264 64x36 + aac, 2 s', { times: [{ startMs: 1000, endMs: 3000 }] }],
  [{ video: 'fragments.mp4', action: 'remove' }, 'h264 64x36 + aac, 9 s', many],
  [{ video: 'late picture.mp4', action: 'remove' }, 'h264 64x36 + aac, 12 s', marked],
  [{ video: 'odd.avi', action: 'keep' }, 'h264 322x182 + aac, 1 s', { times: [{ startMs: 500, endMs: 1500 }] }],
  [{ video: 'plain.mp4', action: 'keep' }, 'error.noSegmentSelected', { times: [] }],
  [{ video: 'plain.mp4', action: 'remove' }, 'error.noSegmentSelected', { times: [{ startMs: 0, endMs: 2040 }] }],
  [{ video: 'sound only.mp4', action: 'keep' }, 'error.noPicture'],
]
