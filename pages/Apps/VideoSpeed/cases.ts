import type { ToolCases } from '../../../test/cases'

export const cases: ToolCases = [
  [{ video: 'upright.mp4', speed: 2 }, 'h264 180x320 + aac, 1 s'],
  [{ video: `"it's" 数字人 & $(x) %d.mp4`, speed: 2 }, 'h264 320x180 + aac, 1 s'],
  [{ video: 'chapters.mp4', speed: 2 }, 'h264 64x36 + aac, 5 s'],
  [{ video: 'silent.mp4', speed: 2 }, 'h264 320x180, 1 s'],
  [{ video: 'varying.mp4', speed: 2 }, 'h264 320x180 + aac, 1 s'],
  [{ video: 'surround.mp4', speed: 2 }, 'h264 320x180 + aac 5.1, 1 s'],
  [{ video: 'odd.avi', speed: 2 }, 'h264 322x182 + aac, 1 s'],
  [{ video: 'no times.mkv', speed: 2 }, 'h264 320x180 + aac, 1 s'],
  [{ video: 'recording.webm', speed: 2 }, 'h264 64x36 + aac, 1 s'],
  [{ video: 'old camera.mp4', speed: 2 }, 'h264 428x180, 1 s'],
  [{ video: 'half told.mp4', speed: 2 }, 'h264 640x360, 1 s'],
  [{ video: 'motion photo.mp4', speed: 0.5 }, 'h264 320x180, 4 s'],
  [{ video: 'half.mp4', speed: 2 }, 'error.incompleteVideo'],
  [{ video: 'sound only.mp4', speed: 2 }, 'error.noPicture'],
  [{ video: 'broken.mp4', speed: 2 }, 'error.noPicture'],
  [{ video: 'empty.mp4', speed: 2 }, 'error.noPicture'],
  [{ video: 'deleted.mp4', speed: 2 }, 'error.fileNotFound'],
]
