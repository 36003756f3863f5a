/** Where the user's data lies. Plain JavaScript on Node's own modules: `npm start` asks before anything is installed. */
import { homedir } from 'node:os'
import { isAbsolute, join, resolve, sep } from 'node:path'

/** "~" alone or at the start of a path means the home folder. */
function expandHomePath(path) {
  if (path === '~') return homedir()
  return path.startsWith('~/') || path.startsWith(`~${sep}`) ? join(homedir(), path.slice(2)) : path
}

/** The system's folder for what applications keep for a user. */
function appDataFolder() {
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  const { XDG_CONFIG_HOME = '' } = process.env
  return isAbsolute(XDG_CONFIG_HOME) ? XDG_CONFIG_HOME : join(homedir(), '.config')
}

const override = process.env.VELMORA_DATA_ROOT?.trim()

export const appData = appDataFolder()
export const defaultUserData = join(appData, 'velmora')
export const userData = override ? resolve(expandHomePath(override)) : defaultUserData
