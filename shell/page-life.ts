/** What becomes of a window's page: it has come, it cannot come, or it has crashed and is to be loaded again. */
import type { Session } from './browser'
import { runScript } from './keeper'
import { emptyPage } from './outside'

/** A page that crashes so often, each time within a minute, would do so for ever. */
const mostCrashes = 3
const longLife = 60_000

interface Listener {
  loaded(): void
  failed(reason: string): void
  crashed(): void
}

export function followPage(page: Session, tell: Listener) {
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
  page.on('Inspector.targetCrashed', () => {
    crashes = Date.now() - begun < longLife ? crashes + 1 : 1
    begun = Date.now()
    if (crashes < mostCrashes) tell.crashed()
    else tell.failed('The page crashes each time it is loaded')
  })
}
