/** The splash and the main window. */
import { join } from 'node:path'
import { setImmediate as turn, setTimeout as pause } from 'node:timers/promises'
import { AppConfig } from '../contract/config'
import { faultText } from '../contract/fault'
import type { DesktopWindow } from '../shell/types'
import { config } from './config'
import { desktop } from './desktop'
import { appEnv, packaged } from './env'
import { send } from './event'
import { mainTranslate } from './lang'
import { log } from './log'
import { giveUp, isEnding, refuseWhileServersRun, quitState } from './quit'
import { runtime } from './runtime'

/** The main window opens in its least size. */
export const mainSize = { width: 1200, height: 700 }

/** Milliseconds for which the splash stays above the main window that has just appeared. */
const splashOverlap = 1000

/** Milliseconds after which a second start no longer waits for the main window's page to answer. */
const longestSilence = 3000

export const icon = () => join(appEnv.appRoot, 'resources', 'icon.png')

/** Calls what the page has registered for an event of its window; a page without that hook is not disturbed. */
async function executePageHook(window: DesktopWindow, name: string, data?: unknown) {
  const hook = `on${name}`
  const script = `{ const hook = globalThis.__page?.hooks?.[${JSON.stringify(hook)}]
    if (typeof hook === 'function') try { hook(${data === undefined ? '' : JSON.stringify(data)}) }
    catch (error) { console.error(${JSON.stringify(`executeHooks.${hook}.error`)}, error) } }`
  await window.run(script).catch(() => {}) // the window may have closed meanwhile
}

/** Tells the page who it is and where the application's folders are. */
export const ready = (window: DesktopWindow, name: string) => send(window, 'APP_READY', { name, AppEnv: appEnv })

/** Shows the splash. */
export async function greet() {
  const theme = config.all().darkMode
  await desktop.showSplash(theme ? theme === 'dark' : undefined)
}

/** Until the main window's page has loaded for the first time, the window appears by itself and not before. */
let opening = true

/** Shows the splash, and the main window as soon as its page has loaded. */
export async function createMainWindow() {
  opening = true
  const window = desktop.openWindow({
    page: join(appEnv.appRoot, 'dist', 'index.html'),
    title: AppConfig.title,
    icon: icon(),
    ...mainSize,
    minWidth: mainSize.width,
    minHeight: mainSize.height,
    bridge: true,
    show: false,
    opens: 'https',
  })
  // The browser opens the window first: it takes longer than the splash.
  greet().catch(error => log.error('Splash.error', error))

  const fail = (reason: string) => giveUp(mainTranslate('error.windowFailed', { reason, folder: log.root() }))
  const main = await window.catch(error => (isEnding() ? null : fail(faultText(error))))
  if (!main) return
  runtime.mainWindow = main

  main.on('closed', () => (runtime.mainWindow = null))
  main.on('show', () => executePageHook(main, 'Show'))
  main.on('hide', () => executePageHook(main, 'Hide'))
  main.on('enterFullScreen', () => executePageHook(main, 'EnterFullScreen'))
  main.on('leaveFullScreen', () => executePageHook(main, 'LeaveFullScreen'))
  main.on('close', refuse => {
    if (quitState.quitForce) return
    if (process.platform === 'darwin' && packaged()) {
      refuse()
      void executePageHook(main, 'ShowQuitConfirmDialog')
    } else if (refuseWhileServersRun()) refuse()
  })
  main.on('loaded', async () => {
    // What the page of before a reload had counted blocks no quit.
    quitState.runningServers = 0
    // A page that has crashed comes back where its window is, be that hidden.
    const shown = opening && main.show()
    // Its tasks do not wait for that: it takes the help of another page, which may have crashed, too.
    ready(main, 'main')
    await shown
    if (opening) setTimeout(() => desktop.hideSplash().catch(() => {}), splashOverlap)
    opening = false
  })
  main.on('failed', fail)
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

/**
 * Shows the main window to whoever starts the application once more, and answers what to tell him, or null when it does
 * not stay: a quit that was asked for before may still be on its way here.
 */
export async function comeForward() {
  await turn()
  if (!isEnding()) await Promise.race([hearMainWindow(), pause(longestSilence)])
  if (isEnding()) return null
  if (!process.env.VELMORA_VIRTUAL_DISPLAY) return 'Velmora is open already.'
  return `Velmora runs already, without a display. To see it here, end it with "kill ${process.pid}" and start it again.`
}

async function hearMainWindow() {
  const main = runtime.mainWindow
  // If the application quits with its last window, `isEnding` knows it one turn after the window has closed.
  const closed = new Promise(resolve => main?.on('closed', () => setImmediate(resolve)))
  const heard = showMainWindow()
    // Any request will do: once it is answered, all that the page has asked for before has been heard.
    .then(() => main?.run(`globalThis.velmoraLink?.request('app:isDarkMode', [])`))
    .catch(() => closed)
  await Promise.race([heard, closed])
  if (main?.closed && !isEnding()) await showMainWindow()
}
