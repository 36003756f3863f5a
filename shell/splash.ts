/**
 * The window that greets while the application starts. Its page is the keeper: there as soon as the browser is, and
 * still at work when the window is hidden.
 */
import { middleOf } from './place'
import type { Size } from './types'
import { drawnScript } from './window'
import type { WindowParts } from './window-page'

const parsed = `new Promise(done => document.body ? done() : addEventListener('DOMContentLoaded', done))`

export async function makeSplash(
  { browser, keeper, targetId, frame, here }: Omit<WindowParts, 'page' | 'ended'>,
  className: string,
  { width, height }: Size,
) {
  frame.dress({
    className,
    frame: false,
    rounded: true,
    opacity: 1,
    alwaysOnTop: true,
    skipTaskbar: true,
    // With the focus the splash could be closed by a key, and the keeper, which is the same page, with it.
    focusable: false,
  })
  const [{ windowId }, { workArea }] = await Promise.all([
    browser.send('Browser.getWindowForTarget', { targetId }),
    here(),
  ])
  const place = (bounds: object) => browser.send('Browser.setWindowBounds', { windowId, bounds })
  const at = { ...middleOf(workArea, { width, height }), width, height }
  await place({ windowState: 'normal' })
  await place({ left: at.x, top: at.y, width, height })

  async function appear(dark?: boolean) {
    const theme = dark === undefined ? '' : `document.documentElement.classList.toggle('dark', ${dark})`
    // Unseen, it draws nothing and costs nothing.
    await keeper.run(`${parsed}.then(() => { document.body.hidden = false; ${theme}; return ${drawnScript} })`)
    await frame.show({ focus: false, at })
  }
  let appearing: Promise<void> | null = null
  async function hide() {
    if (!appearing) return
    await appearing
    appearing = null
    await frame.hide()
    await keeper.run('document.body.hidden = true')
  }
  // The browser would say there what has happened, and its page come back without a word.
  keeper.on('crashed', () => void hide().catch(() => {}))
  return { show: (dark?: boolean) => (appearing ??= appear(dark)), hide }
}
