import type { ToolCases } from '../../../test/cases'

const music = { volume: 50, loopAudio: true, fadeInTime: 300, fadeOutTime: 200 }

export const cases: ToolCases = [
  [{ video: 'beats.mp4', audio: 'song.mp3', ...music }, 'h264 64x36 + aac, 10 s'],
  [{ video: 'silent.mp4', audio: 'voice.wav', ...music, loopAudio: false }, 'h264 320x180 + aac, 2 s'],
  [{ video: 'surround.mp4', audio: 'song.mp3', ...music }, 'h264 320x180 + aac 5.1, 2 s'],
  [{ video: 'phone screen.mp4', audio: 'song.mp3', ...music }, 'h264 64x36 + aac, 10 s'],
  [{ video: 'plain.mp4', audio: 'silent.mp4', ...music }, 'error.noSound'],
]
