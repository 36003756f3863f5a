/** What pages may do with the application, its windows, the clipboard and the system's dialogs. */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { AppConfig } from '../contract/config'
import { Fault, faultText } from '../contract/fault'
import type { AppRequests, DialogOption, FileRequests, SetupItem, WindowRequests } from '../contract/request'
import type { WindowData } from '../contract/window'
import { platformArch, platformName, platformUUID, platformVersion } from '../service/platform'
import type { OpenDialogOption } from '../shell/types'
import { answer, type From } from './channels'
import { desktop } from './desktop'
import { buildInfo } from './env'
import { mainTranslate } from './lang'
import { log } from './log'
import { openNodeView } from './node-view'
import { openPageWindow } from './page-windows'
import { forceQuit } from './quit'
import { windowByName } from './runtime'
import { shell } from './services'
import { storage } from './storage'
import { loading, toast } from './toast'
import { viewScript } from './web-view'
import { mainSize } from './windows'

/** Addresses come from packages and remote servers: anything but web and mail would start programs. */
function checkedAddress(address: string) {
  if (!/^(https?|mailto):/i.test(address)) throw new Fault(`Address not allowed: ${address}`)
  return address
}

/** What the system refuses, its user reads at once: pages only ask for it. */
function tell(message: string, error: unknown) {
  log.error('System.Error', { message, reason: faultText(error) })
  // A toast that fails is only logged; telling the user of it through `tell` again could go round
  // without end.
  void toast(message, { status: 'error' }).catch(error => log.error('System.toast.error', error))
}

/** The system may take seconds to find no program, for which no page waits. */
const opening = (target: string, work: Promise<void>) =>
  void work.catch(error => tell(mainTranslate('error.notOpened', { target }), error))

/** Only macOS asks for permissions, and there is no way to ask it from here yet: elsewhere all are granted. */
const setupItem = (name: SetupItem['name']): SetupItem => ({
  name,
  title: mainTranslate(`setup.${name}.title`),
  status: 'success',
  desc: mainTranslate(`setup.${name}.desc`),
  steps: [{ title: mainTranslate(`setup.${name}.step`), image: `/setup/${name}.png` }],
})

// Importing this module registers the answers, and a second answer for one name throws. The three
// that open something return at once, so a page learns nothing of a later failure; the user sees
// it as a toast.
answer<AppRequests>({
  'app:quit': () => forceQuit(),
  'app:restart': () => forceQuit({ restart: true }),
  'app:openExternal': (_from, address) => opening(address, desktop.openExternal(checkedAddress(address))),
  'app:openPath': (_from, path) => opening(path, desktop.openPath(path)),
  'app:showItemInFolder': (_from, path) => opening(path, desktop.showItem(path)),
  'app:getPreload': () => pathToFileURL(viewScript()).href,
  'app:getClipboardText': () => desktop.readClipboardText(),
  'app:setClipboardText': (_from, text) => desktop.writeClipboardText(text),
  'app:getClipboardImage': () => desktop.readClipboardImage(),
  'app:setClipboardImage': (_from, image) => desktop.writeClipboardImage(image),
  'app:isDarkMode': () => false,
  'app:toast': (_from, message, option) => toast(message, option),
  'app:loading': async (_from, message, option) => void (await loading(message, option)),
  'app:setupList': () => [setupItem('accessibility'), setupItem('screen')],
  'app:setupOpen': () => {},
  'app:setupIsOk': () => true,
  'app:getBuildInfo': buildInfo,
  'app:collect': () => ({
    userAgent: shell.getUserAgent(),
    name: AppConfig.name,
    version: AppConfig.version,
    uuid: platformUUID(),
    platformVersion: platformVersion(),
    platformName: platformName(),
    platformArch: platformArch(),
  }),
  'app:setAutoLaunch': (_from, enable) => desktop.setAutoLaunch(enable),
  'app:getAutoLaunch': () => desktop.getAutoLaunch(),
})

// Where `windowByName` finds no window, these requests do nothing instead of failing.
answer<WindowRequests>({
  'window:min': (from, name) => windowByName(name, from)?.minimize(),
  // Works as a switch: a maximized or fullscreen window goes back and is centred, any other is
  // maximized.
  async 'window:max'(from, name) {
    const window = windowByName(name, from)
    if (!window) return
    const state = await window.state()
    if (state === 'maximized' || state === 'fullscreen') {
      await window.restore()
      await window.center()
    } else {
      // Replaces a minimum that `window:setSize` may have left, so the main size is the lower
      // limit once the window is restored.
      await window.setMinimumSize(mainSize.width, mainSize.height)
      await window.maximize()
    }
  },
  async 'window:setSize'(from, name, width, height, option) {
    const window = windowByName(name, from)
    // Pages may send texts or fractions: "640.9" becomes 640. What is no number becomes NaN, which
    // fails the comparison below just as 0 and negative sizes do, and the window stays as it is.
    const size = { width: Math.trunc(Number(width)), height: Math.trunc(Number(height)) }
    if (!window || !(size.width > 0 && size.height > 0)) return
    // Comes before the new bounds, since an older, larger minimum could keep the window from
    // shrinking to them.
    if (option?.includeMinimumSize ?? true) await window.setMinimumSize(size.width, size.height)
    await window.setBounds(size)
    if (option?.center ?? true) await window.center()
  },
  'window:close': async (from, name) => void (await windowByName(name, from)?.close()),
  'window:open': (_from, name, option) =>
    name === 'comfyui-view'
      ? openNodeView(option as WindowData['comfyui-view'])
      : openPageWindow(name || 'main', option),
  // Hidden without a tray icon, a window could not be found again.
  'window:hide': (from, name) => windowByName(name, from)?.[desktop.hasTray() ? 'hide' : 'minimize'](),
  // `mouseX` and `mouseY` tell where within the window it was grabbed. With the pointer at 500,
  // 300 and a grab at 40, 10, the window goes to 460, 290. Only the position is passed on, not a
  // size.
  async 'window:move'(from, name, { mouseX, mouseY }) {
    const window = windowByName(name, from)
    const state = await window?.state()
    if (!window || state === 'fullscreen') return
    // The window has to leave the maximized state before it can take a position of its own.
    if (state === 'maximized') await window.restore()
    const { x, y } = await desktop.pointer()
    await window.setBounds({ x: x - mouseX, y: y - mouseY })
  },
})

/** The windows whose user is choosing. Whoever clicks twice is asked once. */
const choosing = new Set<From>()

/** Each kind of dialog begins where the last one has ended, the first at home: elsewhere it may take no typed path. */
function beginning(kind: string, defaultPath = '') {
  const last = storage.get('dialog', kind, '')
  // An absolute path wins over what is remembered. Otherwise "b.wav" is put into the last folder,
  // or into the home folder if none is remembered or it has since been removed; an empty path
  // gives the folder itself.
  return isAbsolute(defaultPath) ? defaultPath : join(existsSync(last) ? last : homedir(), defaultPath)
}

/**
 * Shows one dialog and remembers where it ended. The result is empty when the user cancels, when
 * this window already has a dialog open and when the dialog fails, so callers cannot tell these
 * apart; a failure has been shown to the user by then.
 */
async function choose(from: From, kind: OpenDialogOption['kind'], option: DialogOption) {
  // Requests from host code all come with null and so share one place in the set.
  if (choosing.has(from)) return []
  choosing.add(from)
  // Choosing one file and choosing several share one remembered folder.
  const place = kind === 'files' ? 'file' : kind
  try {
    const { title = AppConfig.title, defaultPath, filters } = option ?? {}
    const begin = beginning(place, defaultPath)
    const chosen = await desktop.dialog({ kind, parent: from, title, defaultPath: begin, filters })
    if (!chosen) return []
    // A chosen folder is remembered itself, a file by the folder around it: "/a/b.wav" leaves
    // "/a". Of several files the first decides.
    storage.set('dialog', place, kind === 'folder' ? chosen[0] : dirname(chosen[0]!))
    return chosen
  } catch (error) {
    tell(mainTranslate('error.dialogFailed', { reason: faultText(error) }), error)
    return []
  } finally {
    // Runs on failure too; a window left in the set would get no further dialog.
    choosing.delete(from)
  }
}

answer<FileRequests>({
  async 'file:openFile'(from, option) {
    const several = option?.properties?.includes('multiSelections')
    const paths = await choose(from, several ? 'files' : 'file', option)
    // The shape follows the request, not the number chosen: with "multiSelections" a single file
    // still comes as a list of one, without it as a plain path. Nothing chosen is null in both
    // cases.
    return (several ? (paths.length ? paths : null) : paths[0]) ?? null
  },
  'file:openDirectory': async (from, option) => (await choose(from, 'folder', option))[0] ?? null,
  'file:openSave': async (from, option) => (await choose(from, 'save', option))[0] ?? null,
})
