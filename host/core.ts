/** All that answers pages. Loaded while the browser starts, since together it takes as long. */
import './app'
import './misc'
import './page-process'
import './server/channels'
import './storage'
import './updater'

export { httpApi } from './httpapi/listener'
export { db } from './db'
export { UserService } from './user'
export { end, forceQuit, isEnding, quit } from './quit'
export { executePageHook, createMainWindow, showMainWindow } from './windows'
export { file } from './services'
