/** The application's windows: splash, main window, and the page windows that open by name. */
import { join } from 'node:path'
import { AppConfig } from '../contract/config'
import type { DesktopWindow, WindowOptions } from '../shell/types'
import { desktop } from './desktop'
import { appEnv, packaged } from './env'
import { send } from './event'
import { mainTranslate } from './lang'
import { log } from './log'
import { end, refuseWhileServersRun, runtimeFlags } from './quit'
import { runtime } from './runtime'
import { resetRunningServerCount } from './server/registry'
import { toast } from './toast'

export const WindowSizes = {
  minWidth: 1200,
  minHeight: 700,
  initWidth: 1200,
  initHeight: 700,
  logWidth: 800,
  logHeight: 600,
}

/** How long the splash stays above the main window that has just appeared. */
const splashFarewell = 1000
/** How long the reason is to be read before the application ends, when the main window cannot be shown. */
const failureFarewell = 6000

const pageLocation = (name: string) => join(appEnv.appRoot, 'dist', `${name}.html`)
const icon = () => join(appEnv.appRoot, 'resources', 'icon.png')

/** Calls what the page has registered for an event of its window; a page without that hook is not disturbed. */
export async function executePageHook(window: DesktopWindow, name: string, data?: unknown) {
  const hook = `on${name}`
  const script = `{ const hook = globalThis.__page?.hooks?.[${JSON.stringify(hook)}]
    if (typeof hook === 'function') try { hook(${data === undefined ? '' : JSON.stringify(data)}) }
    catch (error) { console.error(${JSON.stringify(`executeHooks.${hook}.error`)}, error) } }`
  await window.run(script).catch(() => {}) // the window may have closed meanwhile
}

/** Tells the page who it is and where the application's folders are. */
const ready = (name: string) => send(name, 'APP_READY', { name, AppEnv: appEnv })

/** Until the main window's page has loaded for the first time, the window appears by itself and not before. */
let opening = true

/** Shows the splash, and the main window as soon as its page has loaded. */
export async function createMainWindow() {
  opening = true
  const splash = desktop.showSplash()
  const closeSplash = () => splash.then(desktop.hideSplash).catch(() => {})

  const main = await desktop.openWindow({
    page: pageLocation('index'),
    title: AppConfig.title,
    icon: icon(),
    width: WindowSizes.initWidth,
    height: WindowSizes.initHeight,
    minWidth: WindowSizes.minWidth,
    minHeight: WindowSizes.minHeight,
    bridge: true,
    show: false,
    opens: 'https',
  })
  runtime.mainWindow = main

  main.on('closed', () => (runtime.mainWindow = null))
  main.on('show', () => executePageHook(main, 'Show'))
  main.on('hide', () => executePageHook(main, 'Hide'))
  main.on('enterFullScreen', () => executePageHook(main, 'EnterFullScreen'))
  main.on('leaveFullScreen', () => executePageHook(main, 'LeaveFullScreen'))
  main.on('close', refuse => {
    if (runtimeFlags.quitForce) return
    if (process.platform === 'darwin' && packaged()) {
      refuse()
      void executePageHook(main, 'ShowQuitConfirmDialog')
    } else if (refuseWhileServersRun()) refuse()
  })
  main.on('loaded', async () => {
    // What the page of before a reload had counted blocks no quit.
    resetRunningServerCount()
    await main.show()
    ready('main')
    if (opening) setTimeout(closeSplash, splashFarewell)
    opening = false
  })
  main.on('failed', async reason => {
    log.error('MainWindow.load.error', reason)
    await closeSplash()
    await toast(reason, { status: 'error', duration: failureFarewell }).catch(() => {})
    setTimeout(end, failureFarewell, 1)
  })
}

/** Brings the main window forward, or makes it anew. */
export async function showMainWindow() {
  if (opening) return
  const main = runtime.mainWindow
  if (!main) return createMainWindow()
  if ((await main.state()) === 'minimized') await main.restore()
  await main.show()
  await main.focus()
}

interface PageWindow {
  options(option: any): Omit<WindowOptions, 'page' | 'bridge' | 'opens'>
  /** An open window of this name is closed first, since it shows something else. */
  replace?: boolean
  /** Runs when the page has loaded for the first time. */
  opened?(window: DesktopWindow, option: any): Promise<void>
}

/** The page windows by name; the page of each is `page/<name>`. */
const pageWindows: Record<string, PageWindow> = {
  log: {
    options: () => ({
      title: mainTranslate('page.log.title'),
      width: WindowSizes.logWidth,
      height: WindowSizes.logHeight,
      minWidth: WindowSizes.logWidth,
      minHeight: WindowSizes.logHeight,
    }),
    replace: true,
    async opened(window, { log: path }) {
      await window.run(`{ const hand = () =>
        globalThis.__logInit ? __logInit({ log: ${JSON.stringify(path)} }) : setTimeout(hand, 100); hand() }`)
    },
  },
}

/** Opens the named window, or brings it forward; answers when its page has loaded. */
export async function openPageWindow(name: string, option: Record<string, any> = {}) {
  if (!Object.hasOwn(pageWindows, name)) throw new Error(`No window named "${name}"`)
  const definition = pageWindows[name]
  const open = runtime.windows.get(name)
  if (open && !definition.replace) {
    await open.show()
    await open.focus()
    await open.setParent(runtime.mainWindow)
    return
  }
  if (open) {
    runtime.windows.delete(name)
    await open.destroy()
  }
  const window = await desktop.openWindow({
    icon: icon(),
    ...definition.options(option),
    page: pageLocation(`page/${name}`),
    bridge: true,
    opens: 'web',
  })
  runtime.windows.set(name, window)
  window.on('closed', () => {
    if (runtime.windows.get(name) === window) runtime.windows.delete(name)
  })
  await new Promise<void>((resolve, reject) => {
    window.on('loaded', () => {
      ready(name)
      resolve()
    })
    window.on('failed', reason => reject(new Error(reason)))
  })
  await window.focus()
  await definition.opened?.(window, option)
}
