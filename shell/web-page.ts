/**
 * Pages of the web, of servers that are not ours. They open in profiles of their own, in the same browser process: none
 * of them sees our pages' sign-ins, files or powers, and two of one profile share theirs.
 */
import { spawn } from 'node:child_process'
import { browserProgram, systemFlags, type Session } from './browser'
import { prepareProfile } from './profile'

/**
 * What a window shows before it is led to its page: a command line can be read by everybody. With "about:blank" the
 * browser would open an ordinary window, tabs and all.
 */
export const emptyPage = 'data:text/html,'

/**
 * Takes the empty page out of the window's history, so that nobody goes back to it. Just after a page has come the browser
 * may refuse that, so it is asked again once the page is loaded.
 */
export function forgetEmptyPage(page: Session) {
  let isLeft = false
  let isForgotten = false
  const forget = () => {
    if (!isLeft || isForgotten) return
    page.send('Page.resetNavigationHistory').then(
      () => (isForgotten = true),
      () => {},
    )
  }
  page.on('Page.frameNavigated', ({ frame: { parentId, url } }) => {
    isLeft ||= !parentId && url !== emptyPage
    forget()
  })
  page.on('Page.loadEventFired', forget)
}

const denied = 2
/** What a page of the web would have to ask for is refused; nobody could answer in our windows. */
const permissions = Object.fromEntries(
  [
    'clipboard',
    'geolocation',
    'local_fonts',
    'media_stream_camera',
    'media_stream_mic',
    'midi_sysex',
    'notifications',
    'popups',
    'sensors',
    'window_placement',
  ].map(name => [name, denied]),
)

const preferences = {
  profile: { default_content_setting_values: permissions },
  // "Continue where you left off": otherwise a sign-in without a date ends with the last window of its profile.
  session: { restore_on_startup: 1 },
}

/** The browser uses them from their first window until it ends. */
const used = new Set<string>()

/** Opens an empty window of the profile. A second browser hands the wish to the one that runs, and ends. */
export async function openEmpty(profile: string, storage: string) {
  if (!used.has(storage)) prepareProfile(profile, storage, preferences)
  used.add(storage)
  const wish = [`--user-data-dir=${profile}`, `--profile-directory=${storage}`, `--app=${emptyPage}`]
  const child = spawn(browserProgram(), [...systemFlags, ...wish], { stdio: 'ignore' })
  await new Promise<void>((resolve, reject) => {
    child.once('exit', () => resolve())
    child.once('error', reject)
  })
}
