import type { ToolCases } from '../../../test/cases'

const size = { targetWidth: 201, targetHeight: 300 }

export const cases: ToolCases = [
  [{ video: 'plain.mp4', ...size, fillMode: 'blur' }, 'h264 202x300 + aac, 2 s'],
  [{ video: 'upright.mp4', ...size, fillMode: 'crop' }, 'h264 202x300 + aac, 2 s'],
  [{ video: 'recording.webm', ...size, fillMode: 'black' }, 'h264 202x300 + aac, 2 s'],
  [{ video: 'silent.mp4', ...size, fillMode: 'stretch' }, 'h264 202x300, 2 s'],
  [{ video: 'motion photo.mp4', ...size, fillMode: 'black' }, 'h264 202x300, 2 s'],
]
