/** Starts the browser. It takes longest of all, so this needs no more than it must. */
import { existsSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { startBrowser, systemFlags, type Browser } from './browser'
import { plain, type Native, type NativeWindow } from './native'
import { bringHome, dropForeignLock, prepareProfile } from './profile'
import type { LaunchOptions } from './types'

const flags = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter,OptimizationHints',
  '--no-pings',
  // A damaged folder of the browser, or one from a newer browser, would open a handful of its own windows.
  '--noerrdialogs',
  '--password-store=basic',
  // Pages read the user's media and work on while nobody sees them.
  '--allow-file-access-from-files',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-backgrounding-occluded-windows',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
]

export interface Launch {
  browser: Browser
  native: Native
  /** The first window's. */
  frame: Promise<NativeWindow>
  splash: LaunchOptions['splash']
  /** Folder for the browser's own data. */
  profile: string
}

/** Answers as soon as the browser is on its way; until it is there, there is time for other work. */
export async function launchBrowser({ splash, profile, debugPort }: LaunchOptions): Promise<Launch> {
  prepareProfile(profile)
  bringHome(profile)
  dropForeignLock(profile)

  const onX11 = process.platform === 'linux'
  const browser = startBrowser([
    ...flags,
    ...systemFlags,
    // Without a graphics card the browser would search for one at every start.
    ...(onX11 && !existsSync('/dev/dri') ? ['--disable-gpu'] : []),
    ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
    `--user-data-dir=${profile}`,
    // Otherwise it takes the one used last, which may be that of a page of the web.
    '--profile-directory=Default',
    // Too small to be seen before we hold it back, which takes a moment on a busy machine.
    '--window-size=1,1',
    `--app=${pathToFileURL(splash.page).href}`,
  ])
  const native = onX11 ? await (await import('./x11')).connect() : plain
  // The browser's first window may come at any time from here on.
  const frame = native.next()
  native.watch(browser.pid)
  return { browser, native, frame, splash, profile }
}
