/** A page of the web within a window of ours. It can say what its first script offers, and nothing else reaches us. */
import { jsonOf, listOf } from '../contract/data'
import { makeEvents } from './events'
import { runScript } from './keeper'
import type { NativeWindow } from './native'
import { emptyPage, forgetEmptyPage } from './web-page'
import { guardPage } from './page-guard'
import { takePicker, type AskHost } from './page-picker'
import type { WebView, WebViewEvents, WebViewOptions } from './types'
import { pageOfWeb, type WindowParts } from './window-page'

const isWeb = (address: string) => /^https?:/i.test(address)

export async function makeView(
  { browser, page, targetId, frame, ended }: Omit<WindowParts, 'keeper' | 'here'>,
  host: NativeWindow,
  { address, userAgent, script, inset }: WebViewOptions,
  ask: AskHost,
): Promise<WebView> {
  const { on, emit } = makeEvents<WebViewEvents>()
  /** Of the page that is shown now: only it may say something. */
  let shown = ''
  let context = 0
  let isWell = false
  /** Its developer tools, if they have been opened. */
  let tools = ''

  page.on('Runtime.executionContextCreated', ({ context: { id, auxData } }) => {
    if (auxData.frameId === targetId && auxData.isDefault) context = id
  })
  page.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
    if (executionContextId !== context) return
    const [operation, args] = listOf(jsonOf(payload))
    if (typeof operation === 'string' && Array.isArray(args)) emit('called', operation, args, shown)
  })
  page.on('Page.frameNavigated', ({ frame: { parentId, url, unreachableUrl } }) => {
    if (parentId) return
    shown = url
    isWell = !unreachableUrl && url !== emptyPage
    if (unreachableUrl) emit('failed', unreachableUrl)
  })
  page.on('Page.domContentEventFired', () => isWell && emit('ready', shown))
  page.on('Inspector.targetCrashed', () => emit('failed', shown))
  // A page of the web may ask whether to leave it. Our page decides that, so the answer is always yes.
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    page.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {})
  })
  forgetEmptyPage(page)
  const guard = guardPage(page, targetId, {
    allowed: wanted => isWeb(wanted) || wanted === emptyPage,
    wanted: wanted => emit('opens', wanted),
    readsAll: false,
  })
  const setup: [string, object?][] = [
    ['Page.enable'],
    ['Runtime.enable'],
    ['Inspector.enable'],
    ['Runtime.addBinding', { name: 'velmoraSay' }],
    ...pageOfWeb(script),
    ['Emulation.setUserAgentOverride', { userAgent }],
    // Downloads are refused: a page could fill the user's folder for them unseen.
    ['Page.setDownloadBehavior', { behavior: 'deny' }],
    ...guard,
    takePicker(page, ask),
    ['Runtime.runIfWaitingForDebugger'],
  ]
  await Promise.all(setup.map(([method, params]) => page.send(method, params)))
  const place = frame.embed(host, inset)
  void ended.then(() => {
    place.end()
    emit('closed')
  })

  const view: WebView = {
    on,
    async load(wanted) {
      if (wanted === undefined) return page.send('Page.reload')
      if (!isWeb(wanted)) throw new Error(`Address not allowed: ${wanted}`)
      await page.send('Page.navigate', { url: wanted })
    },
    run: script => runScript(page, script, false),
    cover: place.cover,
    async inspect() {
      const isClosed = tools && (await browser.send('Target.closeTarget', { targetId: tools }).catch(() => null))
      tools = isClosed ? '' : (await browser.send('Target.openDevTools', { targetId })).targetId
    },
    async close() {
      await browser.send('Target.closeTarget', { targetId }).catch(() => {})
      await ended
    },
  }
  // Whoever opens the view can listen before it tells anything.
  setImmediate(() => void view.load(address).catch(() => emit('failed', address)))
  return view
}
