import { expect, test } from 'vitest'
import { TimeUtil } from './time'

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
