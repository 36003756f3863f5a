/** Opens the stand-alone windows by name, or finds them again, and tells their pages what to show. */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { pageWindows, type OpenOption, type WindowName } from '../contract/window'
import { desktop } from './desktop'
import { appEnv } from './env'
import { callPage } from './event'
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
  const { title, ...size } = pageWindows[name]
  const above = windowByName(parent)
  const open = runtime.windows.findLast(entry => entry.name === name)
  if (open && singleton) {
    if ('renew' in size) {
      open.data = data
      void callPage(open.window, 'WindowData', data)
    }
    await open.window.show()
    await open.window.focus()
    return open.window.setParent(above)
  }

  const window = await desktop.openWindow({
    ...size,
    page: `${pathToFileURL(join(appEnv.appRoot, 'dist', 'window.html')).href}?${name}`,
    title: mainTranslate(title),
    icon: icon(),
    ...(!('isFree' in size) && { minWidth: size.width, minHeight: size.height }),
    parent: (parent && above) || undefined,
    bridge: true,
    opens: 'web',
  })
  const entry = { name, window, data }
  runtime.windows.push(entry)
  window.on('closed', () => void runtime.windows.splice(runtime.windows.indexOf(entry), 1))
  await new Promise<void>((resolve, reject) => {
    window.on('loaded', () => {
      ready(window, name)
      void callPage(window, 'WindowData', entry.data)
      resolve()
    })
    window.on('closed', resolve)
    window.on('failed', reason => reject(new Error(reason)))
  })
  if (!window.closed) await window.focus()
}
