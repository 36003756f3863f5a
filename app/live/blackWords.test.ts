/*
 * Checks where forbidden words are found and how the text is cut around them.
 */
import { expect, test } from 'vitest'
import { findBlackWords, markBlackWords } from './blackWords'

/**
 * "第一" lies within "第一名", so both share one mark; "aaa" holds "aa" once, as the search resumes
 * behind a hit.
 */
const words = ['最好', '第一', '第一名', 'aa']

test.each([
  ['第一名最好', '[第一名][最好]'],
  ['最好的<b>, 最好', '[最好]的<b>, [最好]'],
  ['aaa', '[aa]a'],
  ['nothing', 'nothing'],
  ['', ''],
])('in %s the words are marked', (text, marked) => {
  const pieces = markBlackWords(text, words)
  expect(pieces.map(({ text, isMarked }) => (isMarked ? `[${text}]` : text)).join('')).toBe(marked)
})

test('each occurrence counts, by word', () => {
  expect(findBlackWords('第一最好最好', words)).toEqual([
    { word: '最好', index: 2 },
    { word: '最好', index: 4 },
    { word: '第一', index: 0 },
  ])
})
