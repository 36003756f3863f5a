/** The page of one window: what runs in it first, what it may show, and how it speaks with the host. */
import { pathToFileURL } from 'node:url'
import { faultText } from '../contract/fault'
import type { Browser, Session } from './browser'
import type { Keeper } from './keeper'
import type { NativeWindow } from './native'
import { drawEdge } from './page-edge'
import { guardPage } from './page-guard'
import { settlePage } from './page-habits'
import { followPage } from './page-life'
import { openLink } from './page-link'
import { takePicker, type AskHost } from './page-picker'
import { connectPage, type PageStart } from './page-start'
import type { DesktopOptions, Display, WindowOptions } from './types'
import { forgetEmptyPage } from './web-page'

/** What a window is made of, once the browser has created it. */
export interface WindowParts {
  browser: Browser
  keeper: Keeper
  page: Session
  targetId: string
  frame: NativeWindow
  ended: Promise<void>
  /** The display where the user is at work. */
  here(): Promise<Display>
}

/** What becomes of a page, and what it wants. */
interface PageHost {
  loaded(): void
  failed(reason: string): void
  mayClose(): boolean
  answer: AskHost
  heard(channel: string, data: unknown): void
}

const withoutHash = (address: string) => address.replace(/#.*/s, '')
export const pageAddress = (page: string) => (/^[a-z][a-z\d+.-]+:/i.test(page) ? page : pathToFileURL(page).href)

/** The page stands still until the end of this. */
export async function openPage(
  { page, targetId, ended }: WindowParts,
  own: DesktopOptions,
  options: WindowOptions,
  { loaded, failed, mayClose, answer, heard }: PageHost,
) {
  /** The one address that the window may show. */
  let address = pageAddress(options.page)
  async function load(target = address) {
    address = pageAddress(target)
    await page.send('Page.navigate', { url: address })
  }
  function openOutside(wanted: string) {
    const { opens = 'nothing' } = options
    if (opens === 'nothing' || !(opens === 'web' ? /^https?:/i : /^https:/i).test(wanted)) return
    void answer('app:openExternal', [wanted])
  }

  const { forgiveCrash } = followPage(page, ended, {
    loaded,
    failed,
    crashed: () => own.log('Window.PageCrashed', address),
    rested: () => void load().catch(error => own.log('Window.LoadError', faultText(error))),
  })
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type === 'beforeunload') page.send('Page.handleJavaScriptDialog', { accept: mayClose() }).catch(() => {})
  })
  const isOurs = !options.storage
  if (!isOurs) forgetEmptyPage(page)
  const guard = guardPage(page, targetId, {
    allowed: wanted =>
      isOurs ? withoutHash(wanted) === withoutHash(address) : new URL(wanted).origin === new URL(address).origin,
    wanted: openOutside,
    readsAll: isOurs,
  })
  const link = options.bridge ? await openLink(answer, heard) : null
  // None of these is answered before the last has been sent.
  const setup: [string, object?][] = [
    ['Inspector.enable'],
    ['Page.enable'],
    ['Runtime.enable'],
    ...(isOurs ? [runFirst(ownScript(link?.address, own, options))] : pageOfWeb(options.script)),
    ...guard,
    takePicker(page, answer),
    ['Runtime.runIfWaitingForDebugger'],
  ]
  await Promise.all(setup.map(([method, params]) => page.send(method, params)))
  return { link, load, openOutside, forgiveCrash }
}

/** What makes a page of ours behave as a window, and gives it the way to the host. */
function ownScript(address: string | undefined, own: DesktopOptions, options: WindowOptions) {
  const start: PageStart | null = address ? { facts: own.facts, address } : null
  const habits = { title: options.title, development: own.development, menu: own.menu }
  const hasEdge = !options.frame && options.resizable !== false && options.focusable !== false
  return `{ const ask = (${connectPage})(${JSON.stringify(start)})
    ;(${settlePage})(ask, ${JSON.stringify(habits)})
    if (ask && ${hasEdge}) (${drawEdge})(ask) }`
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
