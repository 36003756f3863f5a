/** Pages of the web within our windows, one in each, for the page that has opened it. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Fault } from '../contract/fault'
import type { ViewEvent, ViewRequests } from '../contract/request'
import type { DesktopWindow, WebView } from '../shell/types'
import { answer, ask, type From } from './channels'
import { desktop } from './desktop'
import { appEnv } from './env'
import { send } from './event'
import { log } from './log'
import { shell } from './services'

/** All that a page of the web can say to us. */
export const viewScript = () => join(appEnv.appRoot, 'resources', 'web-view.js')

const views = new Map<number, { view: WebView; window: DesktopWindow }>()
let count = 0

function find(from: From, id: number) {
  const found = views.get(id)
  if (!found || found.window !== from) throw new Fault('ViewNotFound')
  return found.view
}

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : '')

answer<ViewRequests>({
  async 'view:open'(from, { channel, callsAnywhere, ...option }) {
    if (!from) throw new Fault('Only a page has views')
    // After a reload the page no longer knows the one that it had.
    for (const other of views.values()) if (other.window === from) void other.view.close()
    const script = await readFile(viewScript(), 'utf8')
    const view = await desktop.openView({
      window: from,
      userAgent: shell.getUserAgent(),
      ...option,
      // Who may be anybody has nothing but messages for the page that shows it.
      script: callsAnywhere ? `${script}\ndelete window.$mapi` : script,
    })
    const id = ++count
    views.set(id, { view, window: from })
    const tell = (data: ViewEvent) => send(from, 'CHANNEL', { channel, data })
    view.on('ready', address => tell({ type: 'ready', address }))
    view.on('failed', address => tell({ type: 'failed', address }))
    view.on('called', (operation, args, address) => {
      // A link may have led the view to somebody else.
      if (callsAnywhere || originOf(address) === originOf(option.address)) tell({ type: 'called', operation, args })
    })
    view.on('opens', address => {
      Promise.resolve(ask('user:openWebUrl', address)).catch(error => log.info('View.Opens', error))
    })
    // Its page would live on without a window.
    const forget = from.on('closed', () => void view.close())
    view.on('closed', () => {
      views.delete(id)
      forget()
      tell({ type: 'closed' })
    })
    return id
  },
  'view:load': (from, id, address) => find(from, id).load(address),
  'view:run': async (from, id, script) => void (await find(from, id).run(script)),
  'view:cover': (from, id, covered, holes) => find(from, id).cover(covered, holes),
  'view:inspect': (from, id) => find(from, id).inspect(),
  'view:close': (from, id) => (views.has(id) ? find(from, id).close() : undefined),
})
