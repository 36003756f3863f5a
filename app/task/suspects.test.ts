import '../../test/mapi'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createSuspects } from './suspects'

test('after a crash suspects work one by one, others wait for a while, and who crashes the page alone is guilty', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const tasks = ['long', 'guilty', 'new']
  let page = createSuspects()
  const free = () => tasks.filter(page.mayBegin)
  const wait = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000)
  /** Answers how often each task was at work in a crash by now. */
  function crash() {
    page = createSuspects()
    expect(free()).toEqual([])
    wait(3)
    return tasks.map(page.crashesOf)
  }

  expect(free()).toEqual(tasks)
  for (const task of ['long', 'guilty']) page.begin(task)
  expect(crash()).toEqual([1, 1, 0])
  expect(free()).toEqual(['long', 'guilty'])
  page.begin('long')
  expect(free()).toEqual([])
  wait(60)
  expect(free()).toEqual(['new'])
  page.begin('new')
  // It may have been either of them.
  expect(crash()).toEqual([2, 1, 1])

  page.begin('long')
  expect(free()).toEqual([])
  page.rest('long', true)
  page.begin('guilty')
  expect(crash()).toEqual([2, Infinity, 1])

  // Its failure is written, and the user tries it again.
  page.forget('guilty')
  page.begin('guilty')
  expect(crash()).toEqual([2, 1, 1])
})
