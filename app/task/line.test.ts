import { expect, test } from 'vitest'
import { createPlaces } from '../lib/places'
import { inLine, isInLine, worksFor } from './line'

test('a task waits as long as nothing of it has a place', async () => {
  const places = createPlaces(2)
  const ends: (() => void)[] = []
  const resting = new Set<number>()
  const start = (taskId: number) => {
    const { signal } = new AbortController()
    worksFor({ taskId, rest: rests => void (rests ? resting.add(taskId) : resting.delete(taskId)) }, signal)
    return inLine(places, () => new Promise<void>(end => void ends.push(end)), signal)
  }
  const waiting = () => [1, 2, 3].filter(isInLine)
  const works = [1, 1, 1, 2].map(start)
  expect(waiting()).toEqual([2])
  expect([...resting]).toEqual([2])
  ends[0]()
  await works[0]
  expect(waiting()).toEqual([2])
  ends[1]()
  await expect.poll(waiting).toEqual([])
  ends.forEach(end => end())
  await Promise.all(works)
  expect(waiting()).toEqual([])
  expect([...resting]).toEqual([])
})
