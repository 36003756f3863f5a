/*
 * Checks how a recording is divided into spoken and silent segments, and how these are joined,
 * lengthened and split, both in the plain functions and through the segment editor. Timelines are
 * written as strings or tuples, which `read` and `segment` turn into segments and `row` turns
 * back. Both ends belong to a span, so a direct neighbour begins at end + 1.
 */
import { expect, test } from 'vitest'
import { createSegmentEditor } from './segmentEditor'
import { countSpeechUnits, join, mergeBlanks, optimiseTimeline, withSilence, type Segment } from './segments'

const segment = ([start, end, text = '']: [number, number, string?]): Segment => ({ start, end, text })
const row = ({ start, end, text }: Segment) => [start, end, text]

/** Such as "0-999, 1000-2000 a". */
const read = (text: string) =>
  text.split(', ').map(part => {
    const [, start, end, said] = /^(\d+)-(\d+) ?(.*)$/.exec(part)!
    return segment([Number(start), Number(end), said])
  })

// In the second row the gap 0-19 stays a segment although it is short, as no sentence stands
// before it. The 39 ms of 1001-1039 go to the sentence before; the 40 ms in the third row are
// enough for a segment.
test.each([
  ['stands between sentences', '2500-3000 b, 1000-2000 a', '0-999, 1000-2000 a, 2001-2499, 2500-3000 b, 3001-5000'],
  ['of less than a picture belongs to the sentence before', '20-1000 a, 1040-5000 b', '0-19, 20-1039 a, 1040-5000 b'],
  ['of a picture is a segment, too', '0-1000 a, 1041-5000 b', '0-1000 a, 1001-1040, 1041-5000 b'],
  ['of less than a picture ends the recording', '0-4990 a', '0-4990 a, 4991-5000'],
  ['begins behind a long sentence, whatever lies within that', '0-5000 a, 1000-2000 b', '0-5000 a, 1000-2000 b'],
])('silence %s', (_, sentences, filled) => {
  expect(withSilence(read(sentences), 5000, span => span)).toEqual(read(filled))
})

test('without a sentence all is silence', () => {
  expect(withSilence([], 5000, span => span)).toEqual(read('0-5000'))
})

// No word boundary follows the letters of abc123, so they count nothing. The apostrophe makes two
// words of don't, 2 units each.
test.each([
  ['Hello 世界', 4],
  ['abc123', 0],
  ["don't", 4],
])('%s takes as long as %i characters', (text, units) => {
  expect(countSpeechUnits(text)).toBe(units)
})

test('neighbours are joined, and a text without time takes the silence behind it', () => {
  const joined = (...spans: [number, number, string?][]) => {
    const [first, second] = spans.map(segment)
    join(first, second)
    return row(first)
  }
  expect(joined([0, 9, 'y'], [10, 20, ' x '])).toEqual([0, 20, 'y；x'])
  expect(joined([0, 9], [10, 20, 'x'])).toEqual([0, 20, 'x'])
  const blanks: [number, number, string?][] = [
    [0, 1],
    [2, 3, ' '],
    [4, 5, 'a'],
    [6, 7],
  ]
  expect(mergeBlanks(blanks.map(segment)).map(row)).toEqual([
    [0, 3, ''],
    [4, 5, 'a'],
    [6, 7, ''],
  ])

  const optimise = (...spans: [number, number, string?][]) => {
    const { segments, successCount, failCount } = optimiseTimeline(spans.map(segment), 250)
    return [...segments.map(({ start, end }) => [start, end]), successCount, failCount]
  }
  const ten = '今天天气很好我们出去'
  // At 250 a minute 4 units fit into 1000 ms. The 6 that are missing need 6 * 60000 / 250 = 1440
  // ms of the silence.
  expect(optimise([1000, 2000, ten], [2001, 5000])).toEqual([[1000, 3440], [3441, 5000], 1, 0])
  // The silence of 999 ms is used up whole, a success. Then 8 units fit, 2 are still missing, and
  // the next segment has text: a failure.
  expect(optimise([1000, 2000, ten], [2001, 3000], [3001, 9000, 'a'])).toEqual([[1000, 3000], [3001, 9000], 1, 1])
})

test('a sentence that is joined with one within it ends as late as before', () => {
  const editor = createSegmentEditor()
  // Functions, because `editor.segments` has to be read after `open` has filled it.
  const ways = [
    () => editor.mergeToPrevious(editor.segments[1]),
    () => {
      editor.segments.forEach(editor.toggle)
      editor.mergeSelected(() => ({}))
    },
  ]
  for (const join of ways) {
    editor.open(read('0-5000 a, 1000-2000 b'))
    join()
    expect(editor.segments).toMatchObject([{ start: 0, end: 5000 }])
  }
})

test('what is split stays in the order of time, whatever lies within it', () => {
  const editor = createSegmentEditor()
  editor.open(read('0-5000 a, 1000-2000 b'))
  editor.time = 3000
  editor.split()
  expect(editor.segments).toEqual(read('0-2999 a, 1000-2000 b, 3000-5000 a'))
})
