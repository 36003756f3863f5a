/*
 * Pins the texts TimeUtil makes of durations and of the present, at the edges where hours appear
 * or zero parts drop out.
 */
import { expect, test, vi } from 'vitest'
import { TimeUtil } from './time'

// 1.001 * 1000 lies just below 1001; without the small addition in msToTime the text would end in
// .000.
test.each([
  [0, '00:00', '00:00.000'],
  [65, '01:05', '01:05.000'],
  [61.01, '01:01', '01:01.010'],
  [1.001, '00:01', '00:01.001'],
  [3725.5, '01:02:05', '01:02:05.500'],
  [360_000, '100:00:00', '100:00:00.000'],
])('%d seconds are %s', (seconds, clock, exact) => {
  expect(TimeUtil.secondsToTime(seconds)).toBe(clock)
  expect(TimeUtil.msToTime(seconds * 1000)).toBe(exact)
})

test.each([
  [3661.9, '1小时1分钟1秒'],
  [60, '1分钟'],
  [0, ''],
])('%d seconds are %s to a person', (seconds, words) => {
  expect(TimeUtil.secondsToHuman(seconds)).toBe(words)
})

test('the time fills its places in a text, and others stay', () => {
  // Months count from 0 here, so 0 gives "01".
  vi.useFakeTimers({ now: new Date(2026, 0, 31, 4, 5, 6) })
  expect(TimeUtil.replacePattern('{year}{month}{day} {hour}:{minute}:{second} {title}')).toBe(
    '20260131 04:05:06 {title}',
  )
  vi.useRealTimers()
})
