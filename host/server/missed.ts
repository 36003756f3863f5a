/** What model calls have answered a moment ago: a page that went meanwhile has never heard it, and asks again. */
import { existsSync } from 'node:fs'
import { isAbsolute } from 'node:path'

/** As long as a page may take to load anew, in milliseconds. */
const loadTime = 60_000

/** By what the call was to do. Each load of a page has channels of its own. */
const answers = new Map<string, { channel: string; answer: any }>()

export function keepAnswer(wish: string, channel: string, answer: any) {
  if (answer?.data?.type !== 'success') return
  const kept = { channel, answer }
  answers.set(wish, kept)
  setTimeout(() => answers.get(wish) === kept && answers.delete(wish), loadTime).unref()
}

/** Nothing for the page that has got the answer: it wants the same done anew. */
export function takeMissed(wish: string, channel: string) {
  const kept = answers.get(wish)
  answers.delete(wish)
  if (!kept || kept.channel === channel) return
  const url = kept.answer.data.data?.url
  return typeof url === 'string' && isAbsolute(url) && !existsSync(url) ? undefined : kept.answer
}
