import { expect, test, vi } from 'vitest'
import { makeEvents } from '../shell/events'
import type { Desktop, DesktopWindow, WindowEvents } from '../shell/types'
import { setDesktop } from './desktop'
import { openNodeView } from './node-view'

type Page = 'closes' | 'never comes' | 'hangs' | 'objects'

test.each<[page: Page, lose: boolean, opened: string[]]>([
  ['closes', false, ['first', 'second']],
  ['never comes', false, ['first', 'second']],
  ['hangs', false, ['first', 'second']],
  ['objects', true, ['first', 'second']],
  ['objects', false, ['first']],
])(
  'the next workflow takes a new window when the page of the last one %s (may be lost: %s)',
  async (page, lose, titles) => {
    vi.useFakeTimers()
    const opened: string[] = []
    let last!: DesktopWindow
    async function openWindow({ title }: { title: string }) {
      opened.push(title)
      const { on, emit } = makeEvents<WindowEvents>()
      const destroy = async () => emit('closed')
      async function close() {
        if (page === 'objects') return emit('close', () => {})
        return page === 'hangs' ? new Promise(() => {}) : destroy()
      }
      if (page !== 'never comes') setTimeout(() => emit('loaded'))
      const idle = async () => {}
      return (last = { on, close, destroy, show: idle, focus: idle } as unknown as DesktopWindow)
    }
    setDesktop({ openWindow, ask: async () => lose } as unknown as Desktop)
    const both = Promise.all(['first', 'second'].map(title => openNodeView({ url: 'http://127.0.0.1:1/', title })))
    await vi.runAllTimersAsync()
    await both
    expect(opened).toEqual(titles)
    await last.destroy()
    vi.useRealTimers()
  },
)
