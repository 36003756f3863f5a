/** A window with the pages of a server for node workflows, in which the user changes them. */
import { webAddress } from '../contract/data'
import type { WindowData } from '../contract/window'
import type { DesktopWindow } from '../shell/types'
import { desktop } from './desktop'
import { mainTranslate } from './lang'
import { log } from './log'
import { icon } from './windows'

type NodeView = WindowData['comfyui-view']

/** How long a page is waited for when its window is opened, and when it is closed, in milliseconds. It may hang. */
const patience = 5000

let open: DesktopWindow | null = null
/** The last replacement; the next one waits for it. */
let replacing: Promise<unknown> = Promise.resolve()

/** Answers when its page can be seen. */
export async function openNodeView(view: NodeView) {
  const next = () => replace(view)
  const replaced = replacing.then(next, next)
  replacing = replaced
  const window = await replaced
  if (!window) return
  await new Promise<void>(resolve => {
    setTimeout(resolve, patience)
    window.on('loaded', resolve)
    window.on('closed', resolve)
    window.on('failed', reason => {
      log.error('comfyui-view.loadURL.error', reason)
      resolve()
    })
  })
  if (!window.closed) await window.show()
}

/**
 * The server's pages keep what they show in their storage, so another workflow takes a new window. Answers none when the
 * user keeps the old one.
 */
async function replace({ url, title, width = 1280, height = 800, comfyuiNames = [] }: NodeView) {
  if (!webAddress(url)) throw new Error(`Address not allowed: ${url}`)
  if (open && !(await close(open))) return void open.focus()
  const names = [comfyuiNames].flat()
  const window = await desktop.openWindow({
    page: url,
    title: title || mainTranslate('model.comfyuiView'),
    width,
    height,
    icon: icon(),
    frame: true,
    bridge: false,
    storage: 'nodes',
    script: names.length ? tabsScript(names) : undefined,
    opens: 'web',
  })
  open = window
  window.on('closed', () => {
    if (open === window) open = null
  })
  window.on('close', refuse => {
    refuse()
    void askWhetherToLose(window)
  })
  return window
}

const answers = new WeakMap<DesktopWindow, Promise<boolean>>()

/** Its page objects to being closed while something is not saved. */
function askWhetherToLose(window: DesktopWindow) {
  const answer =
    answers.get(window) ??
    desktop
      .ask({
        parent: window,
        title: mainTranslate('comfyuiView.confirmCloseTitle'),
        message: mainTranslate('comfyuiView.confirmCloseDetail'),
        confirm: mainTranslate('comfyuiView.discardAndClose'),
        cancel: mainTranslate('common.cancel'),
      })
      .then(async lose => {
        answers.delete(window)
        if (lose) await window.destroy()
        return lose
      })
  answers.set(window, answer)
  return answer
}

/** Answers whether it has closed: the user may want to keep what is not saved. */
async function close(window: DesktopWindow): Promise<boolean> {
  const limit = setTimeout(() => void window.destroy(), patience)
  const closed = new Promise<boolean>(resolve => window.on('closed', () => resolve(true)))
  const objects = new Promise<boolean>(resolve =>
    window.on('close', () => {
      clearTimeout(limit)
      resolve(askWhetherToLose(window))
    }),
  )
  void window.close()
  return Promise.race([closed, objects]).finally(() => clearTimeout(limit))
}

/** Where the server's pages look for the workflows that were open last. */
function tabsScript(names: string[]) {
  const workspaceId = 'personal'
  const paths = names.map(name => `workflows/${name}.json`)
  const entries = {
    [`Comfy.Workflow.LastOpenPaths:${workspaceId}`]: JSON.stringify({ workspaceId, paths, activeIndex: 0 }),
    'Comfy.Workspace.LastWorkspaceId': workspaceId,
    'Comfy.Workflow.Persist': 'true',
  }
  return `try { for (const [key, value] of Object.entries(${JSON.stringify(entries)})) localStorage.setItem(key, value) }
    catch {}`
}
