import { expect, test } from 'vitest'
import { describeFilm, planCut } from './plan'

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
  const plan = planCut(
    film(stored),
    parts.map(([start, end]) => ({ start, end, speed: 1 })),
    0.6,
  )
  const told = plan
    ?.flatMap(part => part.pieces)
    .map(({ from, to, isCopy }) => `${isCopy ? 'copied' : 'encoded'} ${from}-${to}`)
  expect(told?.join(', ') ?? '').toBe(pieces)
})
