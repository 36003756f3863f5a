/*
 * Runs placing, trimming and moving on small timelines and compares the lines that result. `line`
 * and `item` build them from short tuples, and `show` turns them back into strings, so that order,
 * kind and range of all items are checked at once. The functions under test change the given lines
 * in place, so each test builds its own.
 */
import { expect, test } from 'vitest'
import { placeItem, removeItem } from './lines'
import { startMove } from './move'
import type { TrackItem, TrackLineData } from './project'
import { formatFrameTime } from './time'
import { startTrim } from './trim'
import { frameToPixel, pixelToFrame } from './zoom'

/** At this zoom a frame is 10 pixels wide. */
const trackScale = 70
const farAway = 1e6

/** "a" from 0 to 100, written as ['a', 0, 100]. A video has been cut by 20 frames at both ends. */
type Given = [id: string, start: number, end: number]
function item(type: TrackItem['type'], [id, start, end]: Given) {
  // Only the video gets offsets, since `isTrimmed` goes by the presence of `offsetL`.
  const offsets = type === 'video' ? { offsetL: 20, offsetR: 20 } : {}
  // The whole source, cut parts included: a video from 300 to 400 has 140 frames and can grow to
  // 280 at the left and 420 at the right.
  const frameCount = end - start + (type === 'video' ? 40 : 0)
  return { type, id, start, end, frameCount, option: {}, ...offsets } as unknown as TrackItem
}
const line = (type: TrackItem['type'], ...items: Given[]): TrackLineData => ({
  type,
  list: items.map(given => item(type, given)),
})
const show = (lines: TrackLineData[]) =>
  lines.map(({ type, list }) => `${type}: ${list.map(({ id, start, end }) => `${id} ${start}-${end}`).join(', ')}`)

test('frames and pixels are two ways to say the same at every zoom', () => {
  for (let scale = 0; scale <= 100; scale += 10)
    for (const frame of [0, 1, 25, 90_061]) expect(pixelToFrame(scale, frameToPixel(scale, frame))).toBe(frame)
  // 90 061 frames are one hour (90 000), two seconds (50) and 11 frames.
  expect(frameToPixel(60, 25)).toBe(80)
  expect([0, 90_061, 30].map(formatFrameTime)).toEqual(['00:00:00:00', '01:00:02:11', '00:00:01:05'])
})

test('a new item goes where there is room, and its line goes with it', () => {
  const lines = [line('text', ['t', 0, 50]), line('video', ['a', 0, 100])]
  placeItem(lines, item('video', ['after', 100, 150]))
  // "over" overlaps both videos and so gets a line of its own on top, while "after" may begin at
  // 100, where "a" ends.
  placeItem(lines, item('video', ['over', 50, 120]))
  placeItem(lines, item('audio', ['sound', 0, 10]))
  const all = ['video: over 50-120', 'text: t 0-50', 'video: a 0-100, after 100-150', 'audio: sound 0-10']
  expect(show(lines)).toEqual(all)
  removeItem(lines, 'over')
  // The line that "over" leaves empty goes with it.
  expect(show(lines)).toEqual(all.slice(1))
})

// Each row gives the item, its dragged edge, the distance in frames and where the edge must end.
// At -12 the pointer is at 288, one frame or 10 pixels from the mark's end at 287, which is just
// within reach. At -19 the source would allow 86, but "a" ends at 100.
test.each<[string, Given, 'start' | 'end', number, number]>([
  ['follows the pointer', ['b', 300, 400], 'end', 5, 405],
  ['stops where the video begins', ['b', 300, 400], 'start', -30, 280],
  ['stops where the video ends', ['b', 300, 400], 'end', 300, 420],
  ['stops at the next item', ['b', 300, 400], 'end', 15, 410],
  ['stops at the item before', ['b', 105, 200], 'start', -19, 100],
  ['leaves one frame', ['b', 300, 400], 'start', 150, 399],
  ['holds to an edge on another line', ['b', 300, 400], 'start', -12, 287],
])('the edge of a video %s', (_, given, edge, frames, expected) => {
  // Only the row about the next item gets "c"; it is known by its end at 400 and its 15 frames.
  // Elsewhere "c" would stop the edge at 410 before the video's own end at 420.
  const next: Given[] = given[2] === 400 && frames === 15 ? [['c', 410, 500]] : []
  const lines = [line('image', ['mark', 10, 287]), line('video', ['a', 0, 100], given, ...next)]
  const video = lines[1].list[1]
  startTrim(lines, video, edge, { trackScale, length: 600 })(frames * 10, farAway)
  expect(video[edge]).toBe(expected)
  const { frameCount, offsetL, offsetR } = video as Extract<TrackItem, { type: 'video' }>
  // The offsets must move with the edge: an end at 405 leaves `offsetR` at 15, and 105 = 140 - 20
  // - 15.
  expect(video.end - video.start).toBe(frameCount - offsetL - offsetR)
})

test('a time range can be stretched to the end of a film of two hours', () => {
  const lines = [line('image', ['mark', 100_000, 100_025])]
  const trim = startTrim(lines, lines[0].list[0], 'end', { trackScale, length: 180_000 })
  trim(2e6, 0)
  expect(show(lines)).toEqual(['image: mark 100000-180000'])
  // The distance counts from where the drag began, not from the last call: 10 pixels make 100025
  // into 100026, though the end already stood at 180000.
  trim(10, 0)
  expect(show(lines)).toEqual(['image: mark 100000-100026'])
})

test.each<[string, number, number, string[]]>([
  ['between two others', 150, 72, ['video: a 0-100, x 150-250, b 300-400', 'image: i 0-10']],
  ['onto the edge of another', 101, 72, ['video: a 0-100, x 100-200, b 300-400', 'image: i 0-10']],
  ['to the play head', 179, 72, ['video: a 0-100, x 180-280, b 300-400', 'image: i 0-10']],
  ['where there is no room', 50, 70, ['video: x 50-150', 'video: a 0-100, b 300-400', 'image: i 0-10']],
  ['above all lines', 150, -60, ['video: x 150-250', 'video: a 0-100, b 300-400', 'image: i 0-10']],
  ['below all lines', 150, 200, ['video: a 0-100, b 300-400', 'image: i 0-10', 'video: x 150-250']],
  ['onto a line of another kind', 150, 126, ['video: a 0-100, b 300-400', 'image: i 0-10', 'video: x 150-250']],
  ['before the beginning', -40, -60, ['video: x 0-100', 'video: a 0-100, b 300-400', 'image: i 0-10']],
])('an item can be dropped %s', (_, start, y, expected) => {
  const lines = [
    line('video', ['x', 600, 700]),
    line('video', ['a', 0, 100], ['b', 300, 400]),
    line('image', ['i', 0, 10]),
  ]
  // "x" starts at 600 alone on the top line, so that line vanishes when it leaves. The play head
  // is at 180, which draws a drop at 179 by one frame.
  startMove(lines, lines[0].list[0], trackScale).drop((start - 600) * 10, y, 180)
  expect(show(lines)).toEqual(expected)
})
