/** The live server: its launcher stays, streams an avatar that speaks, and is told over HTTP what to play. */
import { join } from 'node:path'
import { isRecord } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { ensureApiToken, readPort } from '../httpapi/settings'
import { isKeptOff } from '../httpapi/state'
import { getPathEnv } from './environment'
import { launcherCancel } from './launcher'
import type { CallOption, ServerLink, ServerModule, ServerOperations } from './module'
import { request, requestPost } from './request'
import { createResident } from './resident'

/** Seconds that the server may take to say that it is there. */
const pingTime = 10

/** Through our HTTP API the server speaks with the user's voices. */
function localApi(): Record<string, string> {
  const port = readPort()
  if (!port || isKeptOff()) return {}
  return { VELMORA_LOCAL_API_URL: `http://127.0.0.1:${port}`, VELMORA_LOCAL_API_TOKEN: ensureApiToken() }
}

export function createLiveServer(link: ServerLink): ServerOperations {
  const launcher = createResident(link, {
    id: 'live',
    host: 'localhost',
    variables: () => ({ PATH: getPathEnv(join(link.ServerInfo.localPath, 'binary')), ...localApi() }),
    reported({ Action, LiveTalk }) {
      if (!Action && isRecord(LiveTalk)) link.send('liveTalk', { ...LiveTalk })
    },
  })

  return {
    get url() {
      return launcher.url()
    },
    start: launcher.start,
    async ping() {
      if (!launcher.isRunning()) return false
      return request(`${launcher.url()}ping`, {}, { timeout: pingTime }).then(
        () => true,
        () => false,
      )
    },
    stop: () => launcher.stop({ keepPort: true }),
    cancel(this: ServerModule) {
      return launcherCancel(this)
    },
    config() {
      const httpUrl = launcher.isRunning() ? launcher.url() : null
      return { code: 0, msg: 'ok', data: { httpUrl, content: '', functions: { live: { content: '', param: [] } } } }
    },
    async apiRequest({ url, param }: { url: string; param: object }, { timeout }: CallOption = {}) {
      if (!launcher.isRunning()) throw new Fault('ServerNotRunning')
      return requestPost(launcher.url() + url, param, { timeout })
    },
  }
}
