/** All that answers pages. Loaded while the browser starts, since together it takes as long. */
import './app'
import './page-process'
import './server/channels'
import './storage'

export { httpApi } from './httpapi/server'
export { db } from './db'
export { UserService } from './user'
export { forceQuit, end, quit } from './quit'
export { executePageHook, createMainWindow, showMainWindow } from './windows'
export { file } from './services'
