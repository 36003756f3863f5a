/** The browser's data folder, set so that nothing of a browser shows in an application's windows. */
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

const preferences: Record<string, object | boolean> = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // After a crash the browser would offer to open its last pages again.
  profile: { password_manager_enabled: false, exit_type: 'Normal' },
  // Its dictionaries would come from the network.
  browser: { enable_spellchecking: false },
}

/** Call it while no browser uses the profile. */
export function prepareProfile(folder: string, profile = 'Default', more: Record<string, object> = {}) {
  const file = join(folder, profile, 'Preferences')
  const stored = read(file)
  for (const [name, value] of [...Object.entries(preferences), ...Object.entries(more)])
    stored[name] = typeof value === 'object' ? { ...stored[name], ...value } : value
  mkdirSync(join(folder, profile), { recursive: true })
  writeFileSync(file, JSON.stringify(stored))
}

/**
 * Earlier versions opened our pages in the profile used last, also when that was one for pages of the web. What ours have
 * kept there comes to their own profile, once; what lay there from before is put beside it.
 */
export function bringHome(folder: string) {
  const { last_active_profiles = [], last_used = 'Default' } = read(join(folder, 'Local State')).profile ?? {}
  const home: string = last_active_profiles[0] ?? last_used // the list is empty when we were killed
  const [there, here] = [join(folder, home, 'Local Storage'), join(folder, 'Default', 'Local Storage')]
  const before = `${here}.before`
  if (home === 'Default' || !existsSync(there) || existsSync(before)) return
  // The browser notes where windows have stood, our first one among them.
  const { browser } = read(join(folder, home, 'Preferences'))
  if (!/dist\W+splash/.test(JSON.stringify(browser?.app_window_placement))) return
  cpSync(there, `${here}.new`, { recursive: true })
  if (existsSync(here)) renameSync(here, before)
  renameSync(`${here}.new`, here)
}

/** What `statfs` calls the drives that other computers may use, too: NFS, SMB in three versions, 9P and FUSE. */
const sharedDrives = [0x6969, 0x517b, 0xff534d42, 0xfe534d42, 0x01021997, 0x65735546]

/**
 * A crash leaves the browser's lock behind. When the computer has another name by now, as a container has each time, the
 * browser asks the user whether another computer is at work there. On a drive of this computer we know that none is, and
 * on a virtual display nobody would answer. A folder that was copied while it was at work holds the lock of the other's
 * browser, which ours would ask to open the window.
 */
export function dropForeignLock(folder: string) {
  const lock = join(folder, 'SingletonLock')
  if (!process.env.VELMORA_VIRTUAL_DISPLAY && sharedDrives.includes(statfsSync(folder).type)) return
  try {
    const [, computer, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(lock))!
    if (computer === hostname() && worksIn(folder, pid)) return
    for (const name of ['Lock', 'Socket', 'Cookie']) rmSync(join(folder, `Singleton${name}`), { force: true })
  } catch {
    // There is none, or its browser has ended, which the next one sees itself.
  }
}

const worksIn = (folder: string, pid: string) =>
  readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0').includes(`--user-data-dir=${folder}`)

function read(file: string): Record<string, any> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {} // there was none, or it is broken, and then the browser begins anew, too
  }
}
