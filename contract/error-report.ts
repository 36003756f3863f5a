/** Tells the maker of failures that nobody caught: gathered for a moment, then sent in one request. */
import { AppConfig } from './config'

const pause = 3000

/** Tells one run of the program from another. */
const runId = `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`

interface Reporter {
  /** Which of our programs failed: "/main" or "/renderer". */
  path: string
  device: string
  buildId(): string
}

/** The caller decides whether this build reports at all; without a site nothing is ever sent. */
export function createErrorReporter({ path, device, buildId }: Reporter) {
  let events: object[] = []

  return function report(props: { msg: string; stack?: string; src?: string; line?: number; col?: number }) {
    if (!AppConfig.website) return
    const type = `app-${AppConfig.version}`
    events.push({ et: 'error', path, did: device, sid: runId, ts: Date.now(), type, bid: buildId(), props })
    if (events.length === 1) setTimeout(sendAll, pause)
  }

  function sendAll() {
    const bytes = new TextEncoder().encode(JSON.stringify(events))
    events = []
    const data = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
    fetch(`${AppConfig.website}/grow/load.gif?app=velmora&data=${encodeURIComponent(data)}`).catch(() => {})
  }
}
