import type { ToolCases } from '../../../test/cases'

const mp4 = { targetFormat: 'mp4', videoCodec: 'libx264', audioCodec: 'aac', videoBitrate: 2000, audioBitrate: 128 }
const lossless = (targetFormat: string) => ({ ...mp4, targetFormat, lossless: true })
const mp3 = { targetFormat: 'mp3', videoCodec: '', audioCodec: 'libmp3lame', videoBitrate: 0, audioBitrate: 0 }

export const cases: ToolCases = [
  [{ media: 'odd.avi', ...mp4, targetFormat: 'mkv' }, 'h264 322x182 + aac, 2 s'],
  [{ media: 'odd.avi', ...mp4 }, 'h264 322x182 + aac, 2 s'],
  [{ media: 'song.mp3', ...mp4 }, 'aac, 2 s'],
  [{ media: 'no times.mkv', ...mp3 }, 'mp3, 2 s'],
  [{ media: 'silent.mp4', ...mp3 }, 'error.noSound'],
  [{ media: 'upright.mp4', ...lossless('webm') }, 'vp9 180x320 + opus, 2 s'],
  [{ media: 'surround.mkv', ...lossless('webm') }, 'vp9 320x180 + opus 5.1, 2 s'],
  [{ media: '10 bit.mkv', ...mp4 }, 'h264 320x180 + aac, 2 s'],
  [{ media: 'motion photo.mp4', ...mp4 }, 'h264 320x180, 2 s'],
  [{ media: 'subtitled.mkv', ...mp4, targetFormat: 'mkv' }, 'h264 320x180 + aac + ass, 2 s'],
  [{ media: 'odd.avi', ...lossless('mkv') }, 'h264 (High 4:4:4 Predictive) 322x182 + aac, 2 s'],
  [{ media: 'sound.flac', ...lossless('wav') }, 'pcm_s24le, 2 s'],
  [{ media: 'song.mp3', ...lossless('mp3') }, 'mp3 + mjpeg 100x100, 2 s'],
  [{ media: 'plain.mp4', ...lossless('flac') }, 'flac, 2 s'],
  [{ media: 'plain.mp4', ...lossless('aac') }, 'aac, 2 s'],
]
