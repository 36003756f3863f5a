/** One window: a page of the browser, and the frame that the window system gives it. */
import { pathToFileURL } from 'node:url'
import { faultText } from '../contract/fault'
import type { Browser, Session } from './browser'
import type { NativeWindow } from './native'
import { startPage, type Delivery } from './page-start'
import type { Desktop, DesktopOptions, DesktopWindow, WindowEvents, WindowOptions } from './types'

/** What a window is made of, once the browser has created it. */
export interface WindowParts {
  browser: Browser
  desktop: Desktop
  page: Session
  targetId: string
  frame: NativeWindow
  ended: Promise<void>
}

type Listeners = { [E in keyof WindowEvents]?: WindowEvents[E][] }

/** The frame of each window, for others that name it as their parent. */
const frames = new WeakMap<DesktopWindow, NativeWindow>()

const pageAddress = (page: string) => (/^[a-z][a-z\d+.-]+:/i.test(page) ? page : pathToFileURL(page).href)

export async function makeWindow(
  parts: WindowParts,
  own: DesktopOptions,
  options: WindowOptions,
): Promise<DesktopWindow> {
  const { browser, page, targetId, frame, ended } = parts
  const listeners: Listeners = {}
  let closed = false
  let visible = false
  /** The script context of the page that is loaded now; only it may ask, and only it gets answers. */
  let context = 0
  /** Nothing counts as loaded before the wanted page has taken the place of the window's empty first one. */
  let arrived = false

  function emit<E extends keyof WindowEvents>(event: E, ...data: Parameters<WindowEvents[E]>) {
    for (const listener of listeners[event] ?? []) (listener as (...data: any[]) => void)(...data)
  }

  // The page stands still until the last of these commands, and answers none of them before.
  page.on('Runtime.executionContextCreated', ({ context: { id, origin, auxData } }) => {
    if (auxData.frameId === targetId && auxData.isDefault) context = origin === 'file://' || !options.bridge ? id : 0
  })
  page.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
    if (executionContextId === context) void hear(JSON.parse(payload), executionContextId)
  })
  page.on('Page.frameNavigated', ({ frame }) => {
    if (!frame.parentId) arrived = frame.url !== 'about:blank' && !frame.unreachableUrl
  })
  page.on('Page.loadEventFired', () => {
    if (arrived) emit('loaded')
  })
  const setup: [string, object?][] = [
    ['Page.enable'],
    ['Runtime.enable'],
    ['Runtime.addBinding', { name: 'velmoraCall' }],
    [
      'Page.addScriptToEvaluateOnNewDocument',
      { source: `(${startPage})(${JSON.stringify({ facts: own.facts, bridge: options.bridge })})` },
    ],
    ['Runtime.runIfWaitingForDebugger'],
  ]
  await Promise.all(setup.map(([method, params]) => page.send(method, params)))
  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId })

  async function hear(said: { id?: number; channel: string; args?: unknown[]; data?: unknown }, from: number) {
    if (!options.bridge) return
    if (!said.id) return emit('message', said.channel, said.data)
    let answer: Delivery
    try {
      answer = { id: said.id, value: await own.answer(said.channel, window, said.args ?? []) }
    } catch (error) {
      answer = { id: said.id, fault: faultText(error) }
    }
    deliver(answer, from)
  }

  function deliver(delivery: Delivery, contextId: number) {
    const expression = `velmoraDeliver(${JSON.stringify(JSON.stringify(delivery))})`
    // A page that has gone meanwhile misses it.
    page.send('Runtime.evaluate', { expression, contextId }).catch(() => {})
  }

  const place = (bounds: object) => browser.send('Browser.setWindowBounds', { windowId, bounds })

  const window: DesktopWindow = {
    get closed() {
      return closed
    },
    on(event, listener) {
      const list = (listeners[event] ??= []) as unknown[]
      list.push(listener)
      return () => void list.splice(list.indexOf(listener), 1)
    },
    async load(address) {
      const { errorText } = await page.send('Page.navigate', { url: pageAddress(address) })
      if (errorText) emit('failed', errorText)
    },
    send: message => deliver({ message }, context),
    async run(script) {
      const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
        expression: script,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
    async show({ focus = true } = {}) {
      if (visible) return focus ? window.focus() : undefined
      visible = true
      await frame.show({ focus: focus && options.focusable !== false, at: await window.getBounds() })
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
    state: async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState,
    minimize: () => place({ windowState: 'minimized' }),
    maximize: () => place({ windowState: 'maximized' }),
    restore: () => place({ windowState: 'normal' }),
    async getBounds() {
      const { left, top, width, height } = (await browser.send('Browser.getWindowBounds', { windowId })).bounds
      return { x: left, y: top, width, height }
    },
    setBounds: ({ x, y, width, height }) => place({ left: x, top: y, width, height }),
    async center() {
      const { workArea } = (await parts.desktop.displays())[0]!
      const { width, height } = await window.getBounds()
      await window.setBounds({
        x: Math.round(workArea.x + (workArea.width - width) / 2),
        y: Math.round(workArea.y + (workArea.height - height) / 2),
      })
    },
    async setMinimumSize(width, height) {
      frame.limit({ minimum: { width, height } })
    },
    async setParent(parent) {
      frame.parent((parent && frames.get(parent)) ?? null)
    },
    async close() {
      let refused = false
      emit('close', () => (refused = true))
      if (!refused) await window.destroy()
      return !refused
    },
    async destroy() {
      if (closed) return
      await browser.send('Target.closeTarget', { targetId })
      await ended
    },
  }
  frames.set(window, frame)
  void ended.then(() => {
    closed = true
    visible = false
    emit('closed')
  })

  frame.dress({
    className: own.name,
    frame: options.frame ?? false,
    floating: options.floating ?? false,
    alwaysOnTop: options.alwaysOnTop ?? false,
    skipTaskbar: options.skipTaskbar ?? false,
    focusable: options.focusable ?? true,
  })
  const { width, height, minWidth, minHeight, position, resizable, parent, show } = options
  if (resizable === false) frame.limit({ fixed: { width, height } })
  else frame.limit({ minimum: minWidth && minHeight ? { width: minWidth, height: minHeight } : undefined })
  if (parent) await window.setParent(parent)
  await window.setBounds({ width, height, ...position })
  if (!position) await window.center()
  if (show !== false) {
    const appear = () => void (visible || closed || window.show())
    window.on('loaded', appear)
    window.on('failed', appear)
  }
  return window
}
