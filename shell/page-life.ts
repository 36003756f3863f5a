/**
 * What becomes of a window's page: it has come, it cannot come, or it has crashed and is to be loaded again. So is one that
 * is blocked for long, as by a script without an end.
 */
import type { Session } from './browser'
import { restTime, runScript } from './keeper'
import { emptyPage } from './web-page'

/** A page that crashes so often, each time within a minute, would do so for ever. */
const mostCrashes = 3
const longLife = 60_000

/** A page is asked for a sign of life that often, in milliseconds, and counts as blocked when it owes so many. */
const lookPause = 5000
const mostLooks = 6

interface Listener {
  loaded(): void
  failed(reason: string): void
  crashed(): void
  /** Some time after a crash: now it is to be loaded again. */
  rested(): void
}

export function followPage(page: Session, ended: Promise<void>, tell: Listener) {
  /** Nothing counts as loaded before the wanted page has taken the place of the empty one. */
  let arrived = false
  let crashes = 0
  let begun = Date.now()

  page.on('Page.frameNavigated', ({ frame: { parentId, url, unreachableUrl } }) => {
    if (parentId) return
    arrived = url !== emptyPage && !unreachableUrl
    if (unreachableUrl) tell.failed(`${unreachableUrl} could not be loaded`)
  })
  page.on('Page.loadEventFired', async () => {
    if (!arrived) return
    // Counts as a touch of the user: only after one does the browser ask whether to leave the page.
    await runScript(page, 'globalThis.velmoraLink?.connected').catch(() => {})
    tell.loaded()
  })

  let looks = 0
  /** The page stands still until the user has answered its message box. */
  let isAsking = false
  page.on('Page.javascriptDialogOpening', () => (isAsking = true))
  page.on('Page.javascriptDialogClosed', () => (isAsking = false))
  const alive = () => void (looks = 0)
  // Counted and not timed, since the machine may sleep meanwhile.
  const watch = setInterval(() => {
    if (isAsking) return
    if (!looks++) page.send('Runtime.evaluate', { expression: '0' }).then(alive, alive)
    if (looks > mostLooks) page.send('Page.crash').catch(() => {})
  }, lookPause)

  let resting: NodeJS.Timeout | undefined
  page.on('Inspector.targetCrashed', () => {
    alive()
    arrived = false
    // One that is ended while it is loaded is begun anew by the browser itself. That it ends, too, is the same crash.
    if (resting) return
    crashes = Date.now() - begun < longLife ? crashes + 1 : 1
    begun = Date.now()
    tell.crashed()
    if (crashes >= mostCrashes) return tell.failed('The page crashes each time it is loaded')
    // Where memory is still short, it would be ended again at once. The second time it rests longer.
    resting = setTimeout(
      () => {
        resting = undefined
        // The user or the host may have loaded it meanwhile.
        if (!arrived) tell.rested()
      },
      restTime * crashes ** 2,
    )
  })
  void ended.then(() => {
    clearInterval(watch)
    clearTimeout(resting)
  })

  /** For a page that has found out why, and sees to it that this has an end. */
  return { forgiveCrash: () => void (crashes = 0) }
}
