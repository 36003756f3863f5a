import '../../../test/mapi'
import { expect, test } from 'vitest'
import { describeFormat } from './format'

const usual = { videoCodec: 'libx264', videoBitrate: 2000, audioBitrate: 128 }

test.each([
  ['mp4', 'aac', ['格式：MP4', '视频编码：H.264', '视频比特率：2000 kbps', '音频编码：AAC', '音频比特率：128 kbps']],
  ['mp3', 'libmp3lame', ['格式：MP3', '音频编码：MP3', '音频比特率：128 kbps']],
  ['wav', 'pcm_s16le', ['格式：WAV', '音频编码：PCM']],
])('a card tells of %s only what has a say in it', (targetFormat, audioCodec, texts) => {
  expect(describeFormat({ ...usual, targetFormat, audioCodec })).toEqual(texts)
})
