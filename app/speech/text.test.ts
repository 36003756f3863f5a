/*
 * Checks how texts are cut into pieces for a voice and into timed lines of subtitles, and how
 * recognised parts become one text again. The expected values follow from the limits: 150 UTF-16
 * units for a piece, and a width of 30 for a line unless a test gives another.
 */
import { expect, test } from 'vitest'
import { splitSubtitleLines, splitTextBySentence, wholeText } from './text'

/**
 * 48 characters with the blank, so three fit into 150 and a fourth does not.
 */
const sentence = 'It was late, and the harbour had gone to sleep. '
const sentences = ['है।', 'بيت؟', 'ہے۔'].map(end => 'word '.repeat(20) + end)

test.each<[string, string, string[]]>([
  ['short sentences', '你好！你叫什么？', ['你好。你叫什么。']],
  [
    'a long sentence behind a short one',
    `好。${'长'.repeat(400)}`,
    ['好。', '长'.repeat(150), '长'.repeat(150), `${'长'.repeat(100)}。`],
  ],
  ['English sentences', sentence.repeat(5), [sentence.repeat(3).trim(), sentence.repeat(2).trim()]],
  ['Hindi, Arabic and Urdu sentences', sentences.join(' '), sentences],
  ['a sentence without an end', 'word '.repeat(40), ['word '.repeat(30).trim(), `${'word '.repeat(10)}。`]],
  ['characters of two units', `a${'😀'.repeat(80)}`, [`a${'😀'.repeat(74)}`, `${'😀'.repeat(6)}。`]],
  ['nothing', ' 。\n', []],
])('%s are spoken in pieces that a model can take', (_, text, pieces) => {
  expect(splitTextBySentence(text).map(({ text }) => text)).toEqual(pieces)
})

test('a record is shown line by line, each for as long as it is spoken', () => {
  const lines = (text: string, lineLimit?: number) =>
    splitSubtitleLines([{ start: 1000, end: 5000, text }], { lineLimit }).map(({ start, end, text }) => [
      start,
      end,
      text,
    ])
  expect(lines('中'.repeat(30))).toHaveLength(1)
  expect(lines('中'.repeat(31))).toHaveLength(2)
  // A Latin letter is half as wide as a Chinese character and blanks count nothing: ten times 3
  // just fills the 30.
  expect(lines(' harbor'.repeat(10))).toEqual([[1000, 5000, 'harbor '.repeat(10).trim()]])
  expect(lines('一二三，四', 3)).toEqual([
    [1000, 4000, '一二三'],
    [4000, 5000, '四'],
  ])
  // A comma before a digit does not separate. Neither line has letters, so each counts 1 and they
  // halve the time.
  expect(lines('10,000 2024', 3)).toEqual([
    [1000, 3000, '10,000'],
    [3000, 5000, '2024'],
  ])
})

test.each([
  [['hello world', 'how', '', 'are', 'you'], 'hello world how are you'],
  [['ab', 'cd'], 'abcd'],
  [['Yes.', '“No!”'], 'Yes. “No!”'],
  [['你好 世界', 'Hello', '再见。', 'Bye', ', now'], '你好 世界Hello再见。Bye, now'],
])('%j is read as "%s"', (parts, text) => {
  expect(wholeText(parts)).toBe(text)
})
