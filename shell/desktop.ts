/** Opens windows in the browser that is on its way, and offers what else a desktop has. */
import { setTimeout as pause } from 'node:timers/promises'
import { Fault, faultText } from '../contract/fault'
import { getAutoLaunch, setAutoLaunch } from './auto-launch'
import { pageCrashed } from './browser'
import { makeEvents } from './events'
import { startKeeper } from './keeper'
import type { Launch } from './launch'
import type { NativeWindow } from './native'
import { emptyPage, openEmpty } from './web-page'
import type { AskHost } from './page-picker'
import { displayAt } from './place'
import { askForFiles, askUser, openWithSystem, showItem } from './system'
import { makeSplash } from './splash'
import { hasTray, showTray } from './tray'
import { makeView } from './view'
import type { Desktop, DesktopOptions, DesktopWindow } from './types'
import { frameOf, makeWindow } from './window'
import { pageAddress, type WindowParts } from './window-page'

/** A browser that hangs is ended by force after this time. */
const longestEnd = 3000

type CreatedPage = Pick<WindowParts, 'page' | 'targetId' | 'ended'>

export async function openDesktop(launch: Launch, options: DesktopOptions): Promise<Desktop> {
  const { browser, native } = launch
  const { name, log } = options
  const sessionEnds = new Map<string, () => void>()
  let keeperId = ''
  /** A page of the web has no opener. */
  let opensOutside = false
  let onPage: (created: CreatedPage) => void
  const nextPage = () => new Promise<CreatedPage>(resolve => (onPage = resolve))
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, openerId, url } }) => {
    const page = browser.session(sessionId)
    if (!keeperId || openerId === keeperId || (opensOutside && url === emptyPage)) {
      opensOutside = false
      keeperId ||= targetId
      onPage({ page, targetId, ended: new Promise(resolve => sessionEnds.set(sessionId, resolve)) })
      return
    }
    // Any other window is unwanted: it ends before it has loaded anything. Paused, it would hold up its opener.
    const tools = url.startsWith('devtools:')
    if (!tools) page.send('Fetch.enable').catch(() => {})
    page.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    if (!tools) browser.send('Target.closeTarget', { targetId }).catch(() => {})
  })
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    sessionEnds.get(sessionId)?.()
    sessionEnds.delete(sessionId)
  })
  const keeperPage = nextPage()
  const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] }
  await browser.send('Target.setAutoAttach', attach).catch(() => {
    throw new Fault(`The browser did not start: ${browser.complaints()}`)
  })
  const { on, emit } = makeEvents<{ allClosed(): void }>()
  const { page, targetId } = await keeperPage
  const keeper = await startKeeper(browser, page, pageAddress(launch.splash.page))
  native.scale(await keeper.pixelRatio())
  keeper.on('screens', native.scale)
  keeper.on('crashed', () => log('Window.PageCrashed', launch.splash.page))
  async function getCurrentScreenDisplay() {
    const [pointer, displays] = await Promise.all([native.pointer(), keeper.displays()])
    return displayAt(pointer, displays)
  }
  const shared = { browser, keeper, here: getCurrentScreenDisplay }
  const splash = makeSplash({ ...shared, targetId, frame: await launch.frame }, name, launch.splash)

  const windows = new Set<DesktopWindow>()
  /** Windows are created one after another, so that page and frame belong together. */
  let creating: Promise<unknown> = Promise.resolve()
  /** A window that could not be opened leaves its frame to the next one. */
  let nextFrame: Promise<NativeWindow> | null = null

  function createWindow(address: string, storage?: string) {
    const created = creating.then(async () => {
      let isThere = false
      const page = nextPage().finally(() => (isThere = true))
      const frame = (nextFrame ??= native.next())
      opensOutside = storage !== undefined
      const open = () => (storage ? openEmpty(launch.profile, storage) : keeper.openWindow(address))
      // The keeper may crash before it has opened the window, or right after.
      await open().catch(() => isThere || open())
      const parts = { ...(await page), frame: await frame }
      nextFrame = null
      return parts
    })
    creating = created.catch(() => {})
    return created
  }

  /** A page that crashes before its window is made takes it along. Then another one is opened, once. */
  function open<Made>(
    address: string,
    storage: string | undefined,
    make: (parts: Awaited<ReturnType<typeof createWindow>>) => Promise<Made>,
  ) {
    async function attempt() {
      const parts = await createWindow(address, storage)
      const crashed = new Promise<never>((_, reject) =>
        parts.page.on('Inspector.targetCrashed', () => reject(new Fault(pageCrashed))),
      )
      return Promise.race([make(parts), crashed]).catch(error => {
        browser.send('Target.closeTarget', { targetId: parts.targetId }).catch(() => {})
        throw error
      })
    }
    return attempt().catch(attempt)
  }

  return {
    showSplash: async dark => (await splash).show(dark),
    hideSplash: async () => (await splash).hide(),
    async openWindow(windowOptions) {
      const window = await open(pageAddress(windowOptions.page), windowOptions.storage, parts =>
        makeWindow({ ...parts, ...shared }, options, windowOptions),
      )
      // A message that nobody can turn to does not keep the application open.
      if (windowOptions.focusable !== false) windows.add(window)
      window.on('closed', () => {
        // Whoever opened the window hears of its end first.
        if (windows.delete(window) && !windows.size) setImmediate(() => windows.size || emit('allClosed'))
      })
      return window
    },
    async openView(viewOptions) {
      const ask: AskHost = (channel, args) => options.answer(channel, viewOptions.window, args)
      return open(emptyPage, viewOptions.storage, parts =>
        makeView({ ...parts, browser }, frameOf(viewOptions.window)!, viewOptions, ask),
      )
    },
    onAllClosed: listener => void on('allClosed', listener),
    onEnded: listener => void browser.ended.then(() => listener(browser.complaints())),
    onThemeChange: listener => void keeper.on('theme', listener),
    pointer: native.pointer,
    getCurrentScreenDisplay,
    readClipboardText: keeper.readClipboardText,
    writeClipboardText: keeper.writeClipboardText,
    readClipboardImage: keeper.readClipboardImage,
    writeClipboardImage: keeper.writeClipboardImage,
    openExternal: openWithSystem,
    openPath: openWithSystem,
    showItem,
    dialog(option) {
      const parent = frameOf(option.parent)
      return askForFiles(option, pid => parent && native.adopt(pid, parent))
    },
    ask(question) {
      const parent = frameOf(question.parent)
      return askUser(question, pid => parent && native.adopt(pid, parent))
    },
    async tray(option) {
      try {
        await showTray(option, name, await keeper.icon(option.icon))
      } catch (error) {
        log('Tray.Missing', faultText(error))
      }
    },
    hasTray: () => hasTray,
    getAutoLaunch: () => getAutoLaunch(name),
    setAutoLaunch: enable => setAutoLaunch(name, enable),
    async quit() {
      browser.send('Browser.close').catch(() => {})
      const force = setTimeout(browser.kill, longestEnd)
      await browser.ended
      clearTimeout(force)
      await Promise.race([browser.gone, pause(longestEnd)])
      native.end()
    },
  }
}
