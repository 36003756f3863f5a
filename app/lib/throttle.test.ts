/*
 * Runs throttleByKey on a fake clock and notes key, argument and time of each run.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { throttleByKey } from './throttle'

test('calls of one key that come fast are held back, and the last one lands', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const ran: string[] = []
  const start = performance.now()
  const call = throttleByKey((key: string, what: string) => {
    ran.push(`${key} ${what} ${performance.now() - start}`)
    return what
  }, 3000)

  expect(call('a', 'first')).toBe('first')
  // Only Date jumps; the wait is measured with performance.now.
  vi.setSystemTime(0) // as the clock may be set back
  vi.advanceTimersByTime(1000)
  expect(call('a', 'second')).toBe('first')
  call('b', 'other')
  vi.advanceTimersByTime(1000)
  call('a', 'third')
  // The timer fires at 3000 and drops the key's state, so the fourth call runs at once at 3500.
  vi.advanceTimersByTime(1500)
  call('a', 'fourth')
  call('a', 'fifth')
  call.flush('a')
  vi.advanceTimersByTime(9000)
  expect(ran).toEqual(['a first 0', 'b other 1000', 'a third 3000', 'a fourth 3500', 'a fifth 3500'])
})
