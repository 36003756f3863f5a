/**
 * Finds the program that shows the windows. Plain JavaScript on Node's own modules, since it is also asked before
 * anything is installed or built.
 */
import { accessSync, closeSync, constants, openSync, readSync, realpathSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const programs = {
  linux: ['chromium', 'google-chrome', 'google-chrome-stable', 'chromium-browser', 'microsoft-edge'],
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap(folder =>
    ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'].map(file =>
      join(process.env[folder] ?? '', file),
    ),
  ),
}

/** Answers its path, or what to do where there is none. */
export function findBrowser(env = process.env) {
  const { PATH = '', VELMORA_CHROMIUM: named } = env
  if (named) return isProgram(named) ? { path: named } : { missing: `VELMORA_CHROMIUM names no program: ${named}` }
  const folders = PATH.split(delimiter).filter(Boolean)
  const names = programs[process.platform] ?? programs.linux
  const places = names.flatMap(name => (/[\\/]/.test(name) ? name : folders.map(folder => join(folder, name))))
  const path = places.find(place => isProgram(place) && !isSnap(place))
  if (path) return { path }
  const missing = `Velmora needs Google Chrome, Microsoft Edge or Chromium.
Install one as a package (a snap or Flatpak may not enter our folders), or name its program in VELMORA_CHROMIUM.`
  return { missing }
}

/** Folders pass for executable, too. */
export function isProgram(path) {
  try {
    accessSync(path, constants.R_OK | constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** A snap may not enter hidden folders, where our data lies. Some packages are scripts that only start one. */
function isSnap(path) {
  const begin = Buffer.alloc(2000)
  const file = openSync(path, 'r')
  readSync(file, begin)
  closeSync(file)
  return /[\\/]snap([\\/]|$)/.test(realpathSync(path)) || begin.includes('/snap/bin/')
}
