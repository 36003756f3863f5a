import type { ToolCases } from '../../../test/cases'

const intro = { position: 'start', duration: 1.5, animation: 'none' }

export const cases: ToolCases = [
  [{ video: 'upright.mp4', image: 'blue.png', ...intro }, 'h264 180x320 + aac, 4 s'],
  [{ video: 'silent.mp4', image: 'blue.png', ...intro, animation: 'zoom', zoomPercent: 20 }, 'h264 320x180 + aac, 4 s'],
  [{ video: 'plain.mp4', image: 'my%20dog.png', ...intro }, 'h264 320x180 + aac, 4 s'],
  [{ video: 'plain.mp4', image: 'gif in truth.png', ...intro }, 'h264 320x180 + aac, 4 s'],
  // Less than a frame.
  [{ video: 'plain.mp4', image: 'blue.png', ...intro, duration: 0.01 }, 'h264 320x180 + aac, 2 s'],
  [{ video: 'plain.mp4', image: 'deleted.mp4', ...intro }, 'error.fileNotFound'],
]
