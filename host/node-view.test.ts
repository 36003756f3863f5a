import { expect, test, vi } from 'vitest'
import { makeEvents } from '../shell/events'
import type { Desktop, DesktopWindow, WindowEvents } from '../shell/types'
import { setDesktop } from './desktop'
import { openNodeView } from './node-view'

test('a server that does not answer keeps neither its own window back nor the next one', async () => {
  vi.useFakeTimers()
  const opened: string[] = []
  /** A window whose page never comes. */
  async function openWindow({ title }: { title: string }) {
    const { on, emit } = makeEvents<WindowEvents>()
    const show = async () => void opened.push(title)
    return { on, show, close: async () => emit('closed') } as unknown as DesktopWindow
  }
  setDesktop({ openWindow } as unknown as Desktop)
  const view = (title: string) => openNodeView({ url: 'http://127.0.0.1:1/', title })
  const both = Promise.all([view('first'), view('second')])
  await vi.advanceTimersByTimeAsync(5000)
  await both
  expect(opened).toContain('second')
  vi.useRealTimers()
})
