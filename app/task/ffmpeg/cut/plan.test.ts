import { expect, test, vi } from 'vitest'
import { describeFilm, planCut, type Part } from './plan'

/**
 * A letter for each frame as it is stored, one a second: "I" needs none before it, nor do those that follow; "K" does not
 * either, but some that follow do; "B" is seen before the "P", "K" or "I" in front of it.
 */
function film(stored: string) {
  let time = 0
  const frames = [...stored].map((kind, decoded) => {
    const between = /^B*/.exec(stored.slice(decoded + 1))![0].length
    if (kind !== 'B') time = decoded + between
    return { time: kind === 'B' ? decoded - 1 : time, decoded, isStart: kind === 'I' }
  })
  return describeFilm(frames)
}

const phone = 'IPBBPBBPBB'.repeat(3)

/** As "encoded 3-10, copied 10-20". */
test.each<[what: string, stored: string, parts: [start: number, end: number][], pieces: string]>([
  ['all', phone, [[0, 30]], 'copied 0-30'],
  ['from a frame on', phone, [[3, 30]], 'encoded 3-10, copied 10-30'],
  ['up to one that others need', phone, [[0, 26]], 'copied 0-24, encoded 24-26'],
  [
    'without some between',
    phone,
    [
      [0, 12],
      [17, 30],
    ],
    'copied 0-11, encoded 11-12, encoded 17-20, copied 20-30',
  ],
  [
    'in another order',
    phone,
    [
      [20, 30],
      [0, 10],
    ],
    'copied 20-30, copied 0-10',
  ],
  ['mostly what cannot be copied', phone, [[1, 11]], ''],
  ['with key frames that do not stand for themselves', 'IPBBKBBPBBKBBPBB', [[1, 16]], ''],
])('%s', (_what, stored, parts, pieces) => {
  const told = tellPlan(
    stored,
    parts.map(([start, end]) => ({ start, end, speed: 1 })),
  )
  expect(told).toBe(pieces)
})

function tellPlan(stored: string, parts: Part[]) {
  const pieces = planCut(film(stored), parts, 0.6)?.flatMap(part => part.pieces) ?? []
  return pieces.map(({ from, to, isCopy }) => `${isCopy ? 'copied' : 'encoded'} ${from}-${to}`).join(', ')
}

test.each<[what: string, times: [start: number, end: number][], pieces: string]>([
  ['goes on to the next place to copy from', [[12, 14]], 'copied 0-11, encoded 11-20, copied 20-30'],
  ['holds all of a picture that still stands', [[20.4, 20.6]], 'copied 0-20, encoded 20-30'],
  [
    'is one for changes near each other',
    [
      [27, 28],
      [2, 3],
      [4, 9],
      [28.5, 99],
    ],
    'encoded 0-10, copied 10-27, encoded 27-30',
  ],
  ['is nothing where there is no change', [[40, 50]], 'copied 0-30'],
  ['is all where most changes', [[1, 25]], ''],
])('what is encoded for changes %s', (_what, times, pieces) => {
  const change = { times: times.map(([start, end]) => ({ startMs: 1000 * start, endMs: 1000 * end })), open: vi.fn() }
  expect(tellPlan(phone, [{ start: 0, end: 30, speed: 1, change }])).toBe(pieces)
})

test('a change that is seen where there is no picture needs another way', () => {
  const change = { times: [{ startMs: 0, endMs: 500 }], open: vi.fn() }
  const { frames } = film(phone)
  const late = describeFilm(frames.map(frame => ({ ...frame, time: frame.time + 2 })))
  expect(planCut(late, [{ start: 0, end: 32, speed: 1, change }], 0.6)).toBeUndefined()
})
