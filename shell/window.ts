/** One window: a page of the browser, and the frame that the window system gives it. */
import { faultText } from '../contract/fault'
import type { Session } from './browser'
import { makeEvents } from './events'
import { runScript } from './keeper'
import type { NativeWindow } from './native'
import { heldBounds, type Hold, type Sides } from './page-edge'
import type { DesktopOptions, DesktopWindow, WindowEvents, WindowOptions } from './types'
import { openPage, type WindowParts } from './window-page'
import { makePlace } from './window-place'

/** The frame of each window, for others that name it as their parent. */
const frames = new WeakMap<DesktopWindow, NativeWindow>()
export const frameOf = (window: DesktopWindow | null | undefined) => (window && frames.get(window)) ?? null

const longestDrawing = 1000
export const drawnScript = 'new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))'

/**
 * A window never appears empty: a page of ours that draws itself later says when in `pageDrawn`. But one that is busy for
 * long does not hold its window back either.
 */
const drawn = (page: Session) =>
  Promise.race([
    runScript(page, `Promise.resolve(globalThis.pageDrawn).then(() => ${drawnScript})`).catch(() => {}),
    new Promise(resolve => setTimeout(resolve, longestDrawing)),
  ])

export async function makeWindow(
  parts: WindowParts,
  own: DesktopOptions,
  options: WindowOptions,
): Promise<DesktopWindow> {
  const { browser, keeper, page, targetId, frame, ended } = parts
  const { on, emit } = makeEvents<WindowEvents>()
  let closed = false
  let visible = false
  /** Whoever opens the window can listen before it tells anything. */
  let handOver = () => {}
  const handedOver = new Promise<void>(resolve => (handOver = resolve))

  /** Asks those who listen; any of them can refuse. */
  function mayClose() {
    let refused = false
    emit('close', () => (refused = true))
    return !refused
  }
  dress(frame, own, options)
  const [{ link, load, openOutside, forgiveCrash }, place] = await Promise.all([
    openPage(parts, own, options, {
      loaded: () => void handedOver.then(() => emit('loaded')),
      failed: reason => void handedOver.then(() => emit('failed', reason)),
      heard: (channel, data) => void handedOver.then(() => emit('message', channel, data)),
      mayClose,
      /** The page runs before its window is made, and may ask at once. */
      async answer(channel, args) {
        await handedOver
        return wishes[channel] ? wishes[channel](...args) : own.answer(channel, window, args)
      },
    }),
    makePlace(parts, options, full => emit(full ? 'enterFullScreen' : 'leaveFullScreen')),
  ])

  /** What the desktop itself does for its pages. */
  const wishes: Record<string, (...args: any[]) => unknown> = {
    'desktop:clipboard': () => keeper.readClipboardText(),
    'desktop:fullScreen': place.changeFullScreen,
    'desktop:open': openOutside,
    'desktop:forgiveCrash': forgiveCrash,
    'desktop:resize': (wanted: Sides, hold: Hold) => place.setBounds(heldBounds(wanted, hold, place.minimum())),
    'desktop:inspect': () => void (own.development && browser.send('Target.openDevTools', { targetId })),
    'desktop:reload': () => void (own.development && load()),
  }

  const { state, minimize, maximize, restore, getBounds, setBounds, center, setMinimumSize } = place
  const window: DesktopWindow = {
    get closed() {
      return closed
    },
    on,
    load,
    send: message => link?.send({ message }),
    run: script => runScript(page, script),
    async show({ focus = true } = {}) {
      if (visible) return focus ? window.focus() : undefined
      visible = true
      await drawn(page)
      if (closed) return
      await frame.show({ focus: focus && options.focusable !== false, at: await place.appearance() })
      emit('show')
    },
    async hide() {
      if (!visible) return
      visible = false
      await frame.hide()
      emit('hide')
    },
    async focus() {
      await place.bringBack()
      await frame.focus()
    },
    isVisible: () => visible,
    state,
    minimize,
    maximize,
    restore,
    getBounds,
    setBounds,
    center,
    setMinimumSize,
    async setParent(parent) {
      frame.parent(frameOf(parent))
    },
    async close() {
      // A page of the web is asked by the browser itself.
      if (options.storage) await page.send('Page.close').catch(() => {})
      else if (!closed && mayClose()) await window.destroy()
      return closed
    },
    async destroy() {
      if (closed) return
      await browser.send('Target.closeTarget', { targetId })
      await ended
    },
  }
  frames.set(window, frame)
  frame.onFullScreen(place.changeFullScreen)
  // The window may have closed meanwhile.
  frame.onPlaced(() => place.follow().catch(() => {}))
  const forgetScreens = keeper.on('screens', () => place.bringBack().catch(() => {}))
  void ended.then(() => {
    closed = true
    visible = false
    forgetScreens()
    link?.close()
    emit('closed')
  })

  if (options.icon) keeper.icon(options.icon).then(frame.icon, error => own.log('Window.IconError', faultText(error)))
  if (options.parent) await window.setParent(options.parent)
  if (options.show !== false) {
    const appear = () => void (visible || closed || window.show())
    window.on('loaded', appear)
    window.on('failed', appear)
  }
  if (options.storage) void load()
  setImmediate(handOver)
  return window
}

const dress = (frame: NativeWindow, own: DesktopOptions, options: WindowOptions) =>
  frame.dress({
    className: own.name,
    frame: options.frame ?? false,
    rounded: options.rounded ?? false,
    opacity: options.opacity ?? 1,
    alwaysOnTop: options.alwaysOnTop ?? false,
    skipTaskbar: options.skipTaskbar ?? false,
    focusable: options.focusable ?? true,
  })
