/*
 * Reads cues out of text with other things around them and out of files in several character sets,
 * and builds text that must read back the same. `parseSrt` and `buildSrt` count in milliseconds,
 * `parseSrtFile` in microseconds.
 */
import { dataRoot } from '../../test/mapi'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { encode } from 'iconv-lite'
import { expect, test } from 'vitest'
import { buildSrt, parseSrt, parseSrtFile } from './srt'

test('a file is read cue by cue, whatever else is in it', () => {
  const srt = `\uFEFF
1
00:00:01,000 --> 00:00:02,500
<i>Two</i>
lines

NOTE by the author
01:00:00,000

2
00:00:03,000 --> 00:00:04,000


3
00:00:05.000 --> 00:00:06.000
not a time of this format

00:01:00,250  -->  00:01:01,000 X1:20
42

4
100:00:00,000 --> 100:00:01,000
last`
  // Cue 2 is left out for having no text, cue 3 for the points in its times. `42` is text, as no
  // times follow it.
  const cues = [
    { start: 1000, end: 2500, text: 'Two lines' },
    { start: 60_250, end: 61_000, text: '42' },
    { start: 360_000_000, end: 360_001_000, text: 'last' },
  ]
  expect(parseSrt(srt)).toEqual(cues)
  expect(parseSrt(srt.replaceAll('\n', '\r\n'))).toEqual(cues)
  expect(parseSrt(buildSrt(cues))).toEqual(cues)
  // The fraction is cut off: 3,723,004 ms are 1 h, 2 min, 3 s and 4 ms.
  const cue = { start: 3_723_004.9, end: 3_724_000, text: 'a\r\n\r\n \nb' }
  expect(buildSrt([cue])).toBe('1\n01:02:03,004 --> 01:02:04,000\na\nb\n\n')
})

test.each([
  ['utf-8', '数字人 & café'],
  ['gbk', '你好'],
  ['big5', '歡迎'],
  ['utf-16', '你好'],
  ['windows-1252', 'Où es-tu ?'],
])('a file in %s is read as it was written', async (charset, text) => {
  const file = join(dataRoot, `${charset}.srt`)
  writeFileSync(file, encode(`1\r\n00:00:01,000 --> 00:00:02,000\r\n \r\n${text}\r\n- yes`, charset))
  expect(await parseSrtFile(file)).toEqual([{ start: 1e6, end: 2e6, text: `${text}\n- yes` }])
})
