/** Tells the maker of failures that nobody caught: gathered for a moment, then sent in one request. */
import { AppConfig } from './config'

const pause = 3000

interface Reporter {
  /** Which of our programs failed: "/main" or "/renderer". */
  path: string
  device: string
  buildId(): string
}

/** The caller decides whether this build reports at all; without a site nothing is ever sent. */
export function createErrorReporter({ path, device, buildId }: Reporter) {
  const started = `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
  let events: object[] = []

  return function report(props: { msg: string; stack?: string; src?: string; line?: number; col?: number }) {
    if (!AppConfig.website) return
    const about = { et: 'error', path, did: device, sid: started, type: `app-${AppConfig.version}` }
    events.push({ ...about, ts: Date.now(), bid: buildId(), props })
    if (events.length === 1) setTimeout(sendAll, pause)
  }

  function sendAll() {
    const bytes = new TextEncoder().encode(JSON.stringify(events))
    events = []
    const data = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
    fetch(`${AppConfig.website}/grow/load.gif?app=velmora&data=${encodeURIComponent(data)}`).catch(() => {})
  }
}
