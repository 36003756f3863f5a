import { expect, test } from 'vitest'
import { seenTexts } from './subtitle'

/** The times of each text, and from when on which are seen; in milliseconds. */
test.each([
  [
    'of two languages both are seen, as they stand in the file',
    ['0-2000 你好', '0-2000 Hello', '2000-4000 再见', '2001-4000 Bye'],
    ['0 你好/Hello', '2000 再见/Bye', '4000 '],
  ],
  [
    'of two speakers the first stands above',
    ['3000-6000 No', '1000-4000 Yes'],
    ['1000 Yes', '3000 Yes/No', '4000 No', '6000 '],
  ],
  [
    'a word while another text is seen is seen, too',
    ['0-4000 A long one', '1000-1200 Hm'],
    ['0 A long one', '1000 A long one/Hm', '1200 A long one', '4000 '],
  ],
  [
    'a text stays at its place between two others that follow one another',
    ['0-6000 Narrator', '1000-2000 A', '2100-4000 B'],
    ['0 Narrator', '1000 Narrator/A', '2000 Narrator/B', '4000 Narrator', '6000 '],
  ],
  [
    'those that touch, or overlap by little, follow one another',
    ['0-1001 A', '1000-2200 B', '2000-2300 C', '2300-2500 D'],
    ['0 A', '1001 B', '2200 C', '2300 D', '2500 '],
  ],
  [
    'those that come and go almost together do so at once, as they stand in the file',
    ['1100-2900 你好', '1000-3000 Hello'],
    ['1000 你好/Hello', '3000 '],
  ],
  ['a text that is there twice is seen once', ['0-1000 A', '0-1000 A'], ['0 A', '1000 ']],
])('subtitles: %s', (_what, given, seen) => {
  const cues = given.map(cue => {
    const [, start, end, text] = /^(\d+)-(\d+) (.*)$/.exec(cue)!
    return { start: Number(start) * 1000, end: Number(end) * 1000, text }
  })
  const told = Array.from(seenTexts(cues), ([time, texts]) => `${Math.floor(time / 1000)} ${texts.join('/')}`)
  expect(told).toEqual(seen)
})
