/** One window: a page of the browser, and the frame that the window system gives it. */
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { faultText } from '../contract/fault'
import type { Browser, Session } from './browser'
import { makeEvents } from './events'
import type { NativeWindow } from './native'
import { runScript, type Keeper } from './keeper'
import { drawEdge, heldBounds, type Hold, type Sides } from './page-edge'
import { guardPage } from './page-guard'
import { settlePage } from './page-habits'
import { followPage } from './page-life'
import { openLink } from './page-link'
import { connectPage, type PageStart } from './page-start'
import { centred } from './place'
import { openWithSystem } from './system'
import type { Bounds, DesktopOptions, DesktopWindow, Size, WindowEvents, WindowOptions } from './types'

/** What a window is made of, once the browser has created it. */
export interface WindowParts {
  browser: Browser
  keeper: Keeper
  page: Session
  targetId: string
  frame: NativeWindow
  ended: Promise<void>
}

/** The frame of each window, for others that name it as their parent. */
const frames = new WeakMap<DesktopWindow, NativeWindow>()
export const frameOf = (window: DesktopWindow | null | undefined) => (window && frames.get(window)) ?? null

const longestDrawing = 1000
const placingTime = 60
export const drawnScript = 'new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))'

const withoutHash = (address: string) => address.replace(/#.*/s, '')
export const pageAddress = (page: string) => (/^[a-z][a-z\d+.-]+:/i.test(page) ? page : pathToFileURL(page).href)

export async function makeWindow(
  parts: WindowParts,
  own: DesktopOptions,
  options: WindowOptions,
): Promise<DesktopWindow> {
  const { browser, keeper, page, targetId, frame, ended } = parts
  const { on, emit } = makeEvents<WindowEvents>()
  let closed = false
  let visible = false
  /** The one address that the window may show. */
  let address = pageAddress(options.page)
  let fullScreen = false
  /** Where the window is to appear. While it is held back, the browser may be wrong about its place. */
  let placed: Partial<Bounds> = {}
  let minimum: Size = { width: options.minWidth ?? 0, height: options.minHeight ?? 0 }
  /** Whoever opens the window can listen before it tells anything. */
  let handOver = () => {}
  const handedOver = new Promise<void>(resolve => (handOver = resolve))

  followPage(page, ended, {
    loaded: () => void handedOver.then(() => emit('loaded')),
    failed: reason => void handedOver.then(() => emit('failed', reason)),
    crashed() {
      own.log('Window.PageCrashed', address)
      window.load(address).catch(error => own.log('Window.LoadError', faultText(error)))
    },
  })
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type === 'beforeunload') page.send('Page.handleJavaScriptDialog', { accept: mayClose() }).catch(() => {})
  })
  const isOurs = !options.storage
  const guard = guardPage(page, targetId, {
    allowed: wanted =>
      isOurs ? withoutHash(wanted) === withoutHash(address) : new URL(wanted).origin === new URL(address).origin,
    wanted: openOutside,
    readsAll: isOurs,
  })
  const habits = { title: options.title, development: own.development, menu: own.menu }
  const heard = (channel: string, data: unknown) => void handedOver.then(() => emit('message', channel, data))
  const link = options.bridge ? await openLink(answer, heard) : null
  const start: PageStart | null = link && { facts: own.facts, address: link.address }
  const hasEdge = !options.frame && options.resizable !== false && options.focusable !== false
  const source = `{ const ask = (${connectPage})(${JSON.stringify(start)})
    ;(${settlePage})(ask, ${JSON.stringify(habits)})
    if (ask && ${hasEdge}) (${drawEdge})(ask) }`
  // The page stands still until the last of these commands, and answers none of them before.
  const setup: [string, object?][] = [
    ['Inspector.enable'],
    ['Page.enable'],
    ['Runtime.enable'],
    ...(isOurs ? [runFirst(source)] : pageOfWeb(options.script)),
    ...guard,
    ['Runtime.runIfWaitingForDebugger'],
  ]
  const ready = Promise.all(setup.map(([method, params]) => page.send(method, params)))
  const [{ windowId }, displays] = await Promise.all([
    browser.send('Browser.getWindowForTarget', { targetId }),
    keeper.displays(),
    ready,
  ])

  /** What the desktop itself does for its pages. */
  const wishes: Record<string, (...args: any[]) => unknown> = {
    'desktop:clipboard': () => keeper.readClipboardText(),
    'desktop:fullScreen': changeFullScreen,
    'desktop:open': openOutside,
    'desktop:resize': (wanted: Sides, hold: Hold) => window.setBounds(heldBounds(wanted, hold, minimum)),
    'desktop:inspect': () => void (own.development && browser.send('Target.openDevTools', { targetId })),
    'desktop:reload': () => void (own.development && window.load(address)),
  }

  /** The page runs before its window is made, and may ask at once. */
  async function answer(channel: string, args: unknown[]) {
    await handedOver
    return wishes[channel] ? wishes[channel](...args) : own.answer(channel, window, args)
  }

  function openOutside(wanted: string) {
    const { opens = 'nothing' } = options
    if (opens === 'nothing' || !(opens === 'web' ? /^https?:/i : /^https:/i).test(wanted)) return
    openWithSystem(wanted).catch(error => own.log('Window.OpenError', faultText(error)))
  }

  /**
   * A window never appears empty: a page of ours that draws itself later says when in `pageDrawn`. But one that is busy
   * for long does not hold its window back either.
   */
  const drawn = () =>
    Promise.race([
      runScript(page, `Promise.resolve(globalThis.pageDrawn).then(() => ${drawnScript})`).catch(() => {}),
      new Promise(resolve => setTimeout(resolve, longestDrawing)),
    ])

  /** The page tells it, and so does the window system, where it can. */
  function changeFullScreen(full: boolean) {
    if (full === fullScreen) return
    fullScreen = full
    emit(full ? 'enterFullScreen' : 'leaveFullScreen')
  }

  /** Asks those who listen; any of them can refuse. */
  function mayClose() {
    let refused = false
    emit('close', () => (refused = true))
    return !refused
  }

  const place = (bounds: object) => browser.send('Browser.setWindowBounds', { windowId, bounds })

  const window: DesktopWindow = {
    get closed() {
      return closed
    },
    on,
    async load(target) {
      address = pageAddress(target)
      await page.send('Page.navigate', { url: address })
    },
    send: message => link?.send({ message }),
    run: script => runScript(page, script),
    async show({ focus = true } = {}) {
      if (visible) return focus ? window.focus() : undefined
      visible = true
      await drawn()
      if (closed) return
      await frame.show({
        focus: focus && options.focusable !== false,
        at: { ...(await window.getBounds()), ...placed },
      })
      placed = {}
      emit('show')
    },
    async hide() {
      if (!visible) return
      visible = false
      await frame.hide()
      emit('hide')
    },
    focus: () => frame.focus(),
    isVisible: () => visible,
    state: async () =>
      fullScreen ? 'fullscreen' : (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState,
    minimize: () => place({ windowState: 'minimized' }),
    maximize: () => place({ windowState: 'maximized' }),
    async restore() {
      if (fullScreen) frame.leaveFullScreen()
      await place({ windowState: 'normal' })
    },
    async getBounds() {
      const { left, top, width, height } = (await browser.send('Browser.getWindowBounds', { windowId })).bounds
      return { x: left, y: top, width, height }
    },
    async setBounds({ x, y, width, height }) {
      // Moved by the browser, a window would grow wherever a pixel of the page is not a whole number of the screen's.
      if (x !== undefined && y !== undefined && !width && !height && frame.move({ x, y })) return
      if (!visible && x !== undefined && y !== undefined) placed = { x, y }
      await place({ left: x, top: y, width, height })
    },
    async center() {
      // Right after a change of state, browser and window manager still place the window themselves.
      const displays = await keeper.displays()
      for (let tries = 0; tries < 5; tries++) {
        const bounds = await window.getBounds()
        const middle = centred(bounds, displays)
        if (tries && bounds.x === middle.x && bounds.y === middle.y) return
        await window.setBounds(middle)
        await wait(placingTime)
      }
    },
    async setMinimumSize(width, height) {
      minimum = { width, height }
      frame.limit({ minimum })
    },
    async setParent(parent) {
      frame.parent(frameOf(parent))
    },
    async close() {
      // A page of the web is asked by the browser itself.
      if (!isOurs) await page.send('Page.close').catch(() => {})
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
  frame.onFullScreen(changeFullScreen)
  void ended.then(() => {
    closed = true
    visible = false
    link?.close()
    emit('closed')
  })

  frame.dress({
    className: own.name,
    frame: options.frame ?? false,
    rounded: options.rounded ?? false,
    opacity: options.opacity ?? 1,
    alwaysOnTop: options.alwaysOnTop ?? false,
    skipTaskbar: options.skipTaskbar ?? false,
    focusable: options.focusable ?? true,
  })
  const { width, height, position, resizable, parent, icon, show } = options
  if (resizable === false) frame.limit({ fixed: { width, height } })
  else frame.limit({ minimum })
  if (icon) keeper.icon(icon).then(frame.icon, error => own.log('Window.IconError', faultText(error)))
  if (parent) await window.setParent(parent)
  await window.setBounds({ width, height, ...(position ?? centred({ width, height }, displays)) })
  if (show !== false) {
    const appear = () => void (visible || closed || window.show())
    window.on('loaded', appear)
    window.on('failed', appear)
  }
  if (!isOurs) void window.load(options.page)
  setImmediate(handOver)
  return window
}

/** In a world of its own our script sees the page, and the page nothing of it. */
export const pageOfWeb = (script = ''): [string, object][] => [
  runFirst(script),
  runFirst(`(${settlePage})(null, {})`, 'velmora'),
]

const runFirst = (source: string, worldName?: string): [string, object] => [
  'Page.addScriptToEvaluateOnNewDocument',
  { source, worldName },
]
