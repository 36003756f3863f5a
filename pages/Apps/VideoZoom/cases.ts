import type { ToolCases } from '../../../test/cases'

const place = { x: 20, y: 20, width: 100, height: 50 }
const many = Array.from({ length: 200 }, (_, index) => ({ startMs: index * 50, endMs: index * 50 + 40, ...place }))

export const cases: ToolCases = [
  [
    { video: 'plain.mp4', zoomDurationMs: 500 },
    'h264 320x180 + aac, 2 s',
    { times: [{ startMs: 500, endMs: 1500, ...place }] },
  ],
  [{ video: 'upright.mp4', zoomDurationMs: 500 }, 'h264 180x320 + aac, 2 s', { times: [] }],
  [{ video: 'beats.mp4', zoomDurationMs: 500 }, 'h264 64x36 + aac, 10 s', { times: many }],
]
