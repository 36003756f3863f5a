/** Tells the maker of failures that nobody caught, in installed builds whose maker has a place for them. */
import { AppConfig } from '../contract/config'
import { platformUUID } from '../service/platform'
import { packaged } from './env'

const started = `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
const buildId = process.env.VELMORA_BUILD_ID ?? ''
let events: object[] = []

export function report(message: string, stack?: string, path = '/main') {
  if (!packaged() || !AppConfig.website) return
  events.push({
    et: 'error',
    path,
    did: platformUUID() || 'unknown',
    sid: started,
    ts: Date.now(),
    type: `app-${AppConfig.version}`,
    bid: buildId,
    props: { msg: message, stack },
  })
  if (events.length === 1) setTimeout(sendAll, 3000)
}

function sendAll() {
  const data = Buffer.from(JSON.stringify(events)).toString('base64')
  events = []
  fetch(`${AppConfig.website}/grow/load.gif?app=velmora&data=${encodeURIComponent(data)}`).catch(() => {})
}
