/** Pages of the web within our windows, one in each, for the page that has opened it. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Fault } from '../contract/fault'
import type { ViewEvent, ViewOption, ViewRequests } from '../contract/request'
import type { DesktopWindow, WebView } from '../shell/types'
import { answer, ask, type From } from './channels'
import { desktop } from './desktop'
import { appEnv } from './env'
import { send } from './event'
import { log } from './log'
import { shell } from './services'

/** All that a page of the web can say to us. */
export const viewScript = () => join(appEnv.appRoot, 'resources', 'web-view.js')

/** From the moment that they are wanted: a window may close, or its page load anew, before its view is there. */
const views = new Map<number, { opening: Promise<WebView>; window: DesktopWindow }>()
let count = 0

async function find(from: From, id: number) {
  const found = views.get(id)
  if (!found || found.window !== from) throw new Fault('ViewNotFound')
  return found.opening
}

/** Its page would live on without a window. */
function closeViews(of: DesktopWindow) {
  for (const { opening, window } of views.values())
    if (window === of)
      opening.then(
        view => view.close(),
        () => {},
      )
}

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : '')

answer<ViewRequests>({
  async 'view:open'(from, { channel, callsAnywhere, ...option }) {
    if (!from || from.closed) throw new Fault('Only a page has views')
    // After a reload the page no longer knows the one that it had.
    closeViews(from)
    const id = ++count
    const opening = open(from, option, callsAnywhere)
    views.set(id, { opening, window: from })
    const forget = from.on('closed', () => closeViews(from))
    const tell = (data: ViewEvent) => send(from, 'CHANNEL', { channel, data })
    const end = () => {
      views.delete(id)
      forget()
    }
    const view = await opening.catch(thrown => {
      end()
      throw thrown
    })
    view.on('ready', address => tell({ type: 'ready', address }))
    view.on('failed', address => tell({ type: 'failed', address }))
    view.on('called', (operation, args, address) => {
      // A link may have led the view to another server, which gets no answers.
      if (callsAnywhere || originOf(address) === originOf(option.address)) tell({ type: 'called', operation, args })
    })
    view.on('opens', address => {
      Promise.resolve(ask('user:openWebUrl', address)).catch(error => log.info('View.Opens', error))
    })
    view.on('closed', () => {
      end()
      tell({ type: 'closed' })
    })
    return id
  },
  'view:load': async (from, id, address) => (await find(from, id)).load(address),
  'view:run': async (from, id, script) => void (await (await find(from, id)).run(script)),
  'view:cover': async (from, id, covered, holes) => (await find(from, id)).cover(covered, holes),
  'view:inspect': async (from, id) => (await find(from, id)).inspect(),
  'view:close': async (from, id) => (views.has(id) ? (await find(from, id)).close() : undefined),
})

async function open(window: DesktopWindow, option: Omit<ViewOption, 'channel'>, callsAnywhere = false) {
  const script = await readFile(viewScript(), 'utf8')
  return desktop.openView({
    window,
    userAgent: shell.getUserAgent(),
    ...option,
    // A page that may belong to anybody gets no `$mapi`; it can only send messages to the page that shows it.
    script: callsAnywhere ? `${script}\ndelete window.$mapi` : script,
  })
}
