import type { ToolCases } from '../../../test/cases'

const song = `-i {input1:mp4} -i {input2} -map 0:v {output1:mp4} -map 1:a {output3:wav}`.split(' ')

const late = '-i {input1} -ss 1 -to 3 -c copy {output1:mp4}'.split(' ')

export const cases: ToolCases = [
  [{ input1: 'plain.mp4', commands: ['-i', '{input1}', '-vn', '{output1:mp3}'] }, 'mp3, 2 s'],
  [{ input1: `"it's" 数字人 & $(x) %d.mp4`, input2: 'song.mp3', commands: song }, 'h264 320x180, 2 s; pcm_s16le, 2 s'],
  [{ input1: 'plain.mp4', commands: '-i {input1} -ss 5 -c copy {output1:mp4}'.split(' ') }, 'error.emptyMedia'],
  [{ input1: 'one key frame.mp4', commands: late }, 'error.noPictureCopied'],
  [{ input1: 'one key frame.mp4', commands: ['-vn', ...late] }, 'aac, 2 s'],
  [{ input1: 'song.mp3', commands: '-i {input1} {output1:mp3}'.split(' ') }, 'mp3 + png 100x100, 2 s'],
  // A user may paste arguments with blanks around them, a program may give numbers.
  [{ input1: 'plain.mp4', commands: [' -i ', '{input1}', '-t', 1, '{output1:mp3}'] }, 'mp3, 1 s'],
]
