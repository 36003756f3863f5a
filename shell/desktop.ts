/** Starts the browser and opens windows in it. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { startBrowser, type Session } from './browser'
import { plain } from './native'
import type { Desktop, DesktopOptions, DesktopWindow, Display } from './types'
import { makeWindow } from './window'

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
  '--password-store=basic',
  // Pages read the user's media and work on while nobody sees them.
  '--allow-file-access-from-files',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-backgrounding-occluded-windows',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
]

export async function startDesktop(options: DesktopOptions): Promise<Desktop> {
  const { profile, log } = options
  mkdirSync(profile, { recursive: true })
  // Never shown: keeps the browser alive without windows, and opens them.
  const keeperFile = join(profile, 'keeper.html')
  writeFileSync(keeperFile, `<!doctype html><title>${options.name}</title>`)

  const onX11 = process.platform === 'linux'
  const native = onX11 ? await (await import('./x11')).connect() : plain
  const keeperFrame = native.next()
  const browser = await startBrowser(
    [
      ...flags,
      ...(onX11 ? ['--ozone-platform=x11'] : []),
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ...(options.debugPort === undefined ? [] : [`--remote-debugging-port=${options.debugPort}`]),
      `--user-data-dir=${profile}`,
      `--app=${pathToFileURL(keeperFile).href}`,
    ],
    { log, started: native.watch },
  )

  const windows = new Set<DesktopWindow>()
  const allClosed: (() => void)[] = []
  const sessionEnds = new Map<string, () => void>()
  interface Attached {
    page: Session
    targetId: string
    ended: Promise<void>
  }
  let onAttached: (attached: Attached) => void
  const nextPage = () => new Promise<Attached>(resolve => (onAttached = resolve))
  let keeperId = ''

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, openerId } }) => {
    const page = browser.session(sessionId)
    if (openerId !== keeperId && keeperId) {
      browser.send('Target.closeTarget', { targetId }).catch(() => {})
      return
    }
    keeperId ||= targetId
    onAttached({ page, targetId, ended: new Promise(resolve => sessionEnds.set(sessionId, resolve)) })
  })
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    sessionEnds.get(sessionId)?.()
    sessionEnds.delete(sessionId)
  })
  const keeperPage = nextPage()
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  })
  const keeper = (await keeperPage).page
  const keeperLoaded = new Promise<void>(resolve => keeper.on('Page.loadEventFired', () => resolve()))
  await Promise.all([keeper.send('Page.enable'), keeper.send('Runtime.runIfWaitingForDebugger')])
  const isLoaded = await inKeeper(`location.protocol === 'file:' && document.readyState === 'complete'`)
  if (!isLoaded) await keeperLoaded
  await keeperFrame

  async function inKeeper(expression: string) {
    const { result, exceptionDetails } = await keeper.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** Windows are opened one after another, so that page and frame belong together. */
  let opening: Promise<unknown> = Promise.resolve()

  const desktop: Desktop = {
    openWindow(windowOptions) {
      const opened = opening.then(async () => {
        const created = Promise.all([nextPage(), native.next()])
        await inKeeper(`void open('about:blank', '_blank', 'popup,noopener,width=400,height=300')`)
        const [attached, frame] = await created
        return { ...attached, frame }
      })
      opening = opened.catch(() => {})
      return opened.then(async parts => {
        const window = await makeWindow({ ...parts, browser, desktop }, options, windowOptions)
        windows.add(window)
        window.on('closed', () => {
          windows.delete(window)
          if (!windows.size) allClosed.forEach(listener => listener())
        })
        void window.load(windowOptions.page)
        return window
      })
    },
    windows: () => [...windows],
    onAllClosed: listener => void allClosed.push(listener),
    onEnded: listener => void browser.ended.then(listener),
    pointer: () => native.pointer(),
    displays: async () =>
      [
        {
          id: 0,
          bounds: { x: 0, y: 0, width: 1600, height: 1000 },
          workArea: { x: 0, y: 0, width: 1600, height: 1000 },
        },
      ] as Display[],
    async quit() {
      browser.send('Browser.close').catch(() => {})
      await browser.ended
      native.end()
    },
  } as Desktop
  return desktop
}
