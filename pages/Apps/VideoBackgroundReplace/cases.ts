import type { ToolCases } from '../../../test/cases'

export const needsWindow = true

const image = 'blue.png'

export const cases: ToolCases = [
  [{ video: 'green.mp4', image }, 'h264 640x360 + aac, 2 s'],
  [{ video: 'upright.mp4', image, outputWidth: 301, outputHeight: 99 }, 'h264 302x100 + aac, 2 s'],
  [{ video: 'varying.mp4', image, similarity: 0, outputWidth: 400, outputHeight: 200 }, 'h264 400x200 + aac, 2 s'],
]
