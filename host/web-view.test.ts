import { expect, test } from 'vitest'
import { makeEvents } from '../shell/events'
import type { Desktop, DesktopWindow, WebView, WebViewEvents, WindowEvents } from '../shell/types'
import { answerRequest } from './channels'
import { setDesktop } from './desktop'
import { appEnv } from './env'
import './web-view'

test('a page of the web ends with its window, or with the page that shows it, also before it is there', async () => {
  appEnv.appRoot = process.cwd()
  const { on, emit } = makeEvents<WindowEvents>()
  const window = { on, send: () => {}, closed: false } as unknown as DesktopWindow
  const ended = new Set<number>()
  const arrivals: (() => void)[] = []
  const openView = () =>
    new Promise<WebView>(resolve => {
      const place = arrivals.length
      const view = makeEvents<WebViewEvents>()
      const close = async () => (ended.add(place), view.emit('closed'))
      arrivals.push(() => resolve({ ...view, close } as unknown as WebView))
    })
  setDesktop({ openView } as unknown as Desktop)
  const open = (wanted: number) => {
    void answerRequest('view:open', window, [{ channel: '', address: 'https://a/' }])
    return expect.poll(() => arrivals.length).toBe(wanted)
  }

  await open(1)
  await open(2)
  emit('closed')
  for (const arrive of arrivals) arrive()
  await expect.poll(() => ended.size).toBe(2)
})
