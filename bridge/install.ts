/** First script of every page with the bridge: lays `$mapi` and `__page` ready for the page's own code. */
import type { HostLink } from '../contract/link'
import { createBridge, type Mapi, type PageApi } from './index'
import { createPageEnv } from './env'
import { createPage } from './page'
import { createReceiver } from './receive'
import { createWorker } from './worker'

declare global {
  var velmoraLink: HostLink
  var $mapi: Mapi
  var __page: PageApi
}

const link = globalThis.velmoraLink
const env = createPageEnv()
globalThis.$mapi = createBridge(
  link,
  env,
  createWorker(link, () => env.known),
)
globalThis.__page = createPage(link)
link.receive(createReceiver(globalThis.__page, env, link))
