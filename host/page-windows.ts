/** Opens the stand-alone windows by name, or finds them again, and tells their pages what to show. */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { pageWindows, type OpenOption, type WindowData, type WindowName } from '../contract/window'
import type { Size } from '../shell/types'
import { middleOf } from '../shell/place'
import { desktop } from './desktop'
import { appEnv } from './env'
import { broadcast, callPage } from './event'
import { mainTranslate } from './lang'
import { runtime, windowByName } from './runtime'
import { icon, ready } from './windows'

/** The last opening of each name. The next one waits for it, so that quick clicks open one window. */
const openings = new Map<string, Promise<void>>()

/** Opens the named window, or brings it forward; answers when its page has loaded. */
export async function openPageWindow(name: string, option: OpenOption = {}) {
  if (!Object.hasOwn(pageWindows, name)) throw new Error(`No window named "${name}"`)
  const open = () => openOrShow(name as WindowName, option)
  const opening = (openings.get(name) ?? Promise.resolve()).then(open, open)
  openings.set(name, opening)
  return opening
}

async function openOrShow(name: WindowName, { singleton = true, parent, ...data }: OpenOption) {
  const about = pageWindows[name]
  const above = windowByName(parent)
  const place = async (size: Size) =>
    'centerOnParent' in about && above ? middleOf(await above.getBounds(), size) : undefined
  const open = runtime.windows.findLast(entry => entry.name === name)
  if (open && singleton) {
    if ('renew' in about) {
      open.data = data
      void callPage(open.window, 'WindowData', data)
    }
    const position = await place(await open.window.getBounds())
    if (position) await open.window.setBounds(position)
    await open.window.show()
    await open.window.focus()
    return open.window.setParent(above)
  }

  const free: Partial<WindowData['monitor']> = 'isFree' in about ? data : {}
  const { width = about.width, height = about.height, title } = free
  const window = await desktop.openWindow({
    page: `${pathToFileURL(join(appEnv.appRoot, 'dist', 'window.html')).href}?${name}`,
    title: title || mainTranslate(about.title),
    width,
    height,
    ...(!('isFree' in about) && { minWidth: width, minHeight: height }),
    resizable: !('resizable' in about),
    position: await place(about),
    icon: icon(),
    parent: (parent && above) || undefined,
    bridge: true,
    opens: 'web',
  })
  const entry = { name, window, data }
  runtime.windows.push(entry)
  // Whoever opens a room names those who hear what happens there.
  const pages = [free.broadcastPages ?? []].flat()
  window.on('message', (channel, event) => {
    if (channel === 'MonitorEvent' && pages.length) broadcast(channel, event, { pages })
  })
  window.on('closed', () => void runtime.windows.splice(runtime.windows.indexOf(entry), 1))
  await new Promise<void>((resolve, reject) => {
    window.on('loaded', () => {
      ready(window, name)
      void callPage(window, 'WindowData', entry.data)
      resolve()
    })
    window.on('closed', resolve)
    window.on('failed', reason => {
      reject(new Error(reason))
      // It would show the browser's own words for it, and has nothing to close it by.
      void window.destroy()
    })
  })
  if (!window.closed) await window.focus()
}
