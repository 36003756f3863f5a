/** Vendors take a few texts a minute, or at a time, and a film has more subtitles: who comes too soon waits in line. */
import type { send } from '../../service/http'
import { sleep } from './request'

interface Answer {
  status: number
  text: string
}

/** How long those in line ask a vendor that takes no text at all, and after what pause, in milliseconds. */
const patience = 90_000
const pause = 5000

/** In the same way vendors say that what was free is used up, which does not pass. */
const isTooSoon = ({ status, text }: Answer) =>
  (status === 429 || /"Throttling|types: concurrency/.test(text)) && !/free allocated|_lifetime/i.test(text)

/** When each vendor has taken a text last. */
const taken = new Map<string, number>()

/** The last in line, by vendor. Side by side they would use up at once what is free again. */
const lines = new Map<string, Promise<unknown>>()

export async function answerOf(vendor: string, ask: () => ReturnType<typeof send>): Promise<Answer> {
  async function hear() {
    const response = await ask()
    const answer = { status: response.status, text: await response.text() }
    if (!isTooSoon(answer)) taken.set(vendor, performance.now())
    return answer
  }
  const first = await hear()
  if (!isTooSoon(first)) return first
  const begin = performance.now()
  async function insist() {
    for (; ; await sleep(pause)) {
      const answer = await hear()
      const since = Math.max(begin, taken.get(vendor) ?? 0)
      if (!isTooSoon(answer) || performance.now() - since > patience) return answer
    }
  }
  await sleep(pause)
  const turn = (lines.get(vendor) ?? Promise.resolve()).then(insist, insist)
  lines.set(vendor, turn)
  return turn
}
