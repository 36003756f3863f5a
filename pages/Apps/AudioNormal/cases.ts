import type { ToolCases } from '../../../test/cases'

export const cases: ToolCases = [
  [{ file: 'sound.flac', normalizationPercentage: 50 }, 'mp3, 2 s'],
  [{ file: 'upright.mp4' }, 'h264 180x320 + aac, 2 s'],
  [{ file: 'trimmed.mp4' }, 'h264 64x36 + aac, 8 s'],
  [{ file: 'surround.mkv' }, 'h264 320x180 + aac 5.1, 2 s'],
  [{ file: 'four channels.wav' }, 'mp3, 2 s'],
  [{ file: 'divx.avi' }, 'mpeg4 320x180 + aac, 2 s'],
  [{ file: 'film.mov' }, 'h264 320x180 + aac, 2 s'],
  [{ file: 'song.mp3' }, 'mp3 + mjpeg 100x100, 2 s'],
  [{ file: 'sound only.mp4' }, 'mp3, 2 s'],
  [{ file: 'silent.mp4' }, 'error.noSound'],
]
