/*
 * Checks `createPlaces` with two places and four jobs that end when the test says so.
 */
import { expect, test } from 'vitest'
import { createPlaces } from './places'

test('only so many work at once; who is to stop leaves the line at once', async () => {
  const places = createPlaces(2)
  const ends: (() => void)[] = []
  const work = () => new Promise<void>(resolve => void ends.push(resolve))
  const stop = new AbortController()
  const all = [places(work), places(work), places(work, stop.signal), places(work)]
  stop.abort(new Error('cancelled'))
  await expect(all[2]).rejects.toThrow('cancelled')
  expect(ends.length).toBe(2)

  // The cancelled third job never starts, so the place freed here goes to the fourth.
  ends[0]()
  await all[0]
  await expect.poll(() => ends.length).toBe(3)
  ends.forEach(end => end())
  await Promise.all([all[1], all[3], places(async () => {})])
})
