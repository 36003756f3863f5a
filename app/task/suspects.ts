/**
 * Finds the task whose work crashes the page. All that were at work in a crash are suspects, and go on one after another.
 * One that is at work in a second crash, and alone in it, is guilty. Quits, kills and reloads count for nothing.
 */
import { crashNotes } from '../lib/crashNotes'

/** For so long after a crash, in milliseconds, nothing begins: a page that crashes by itself is no task's fault. */
const calmTime = 3000
/** For so long others leave a suspect alone that has begun, and ten times as long after each further crash. */
const aloneTime = 60_000

export function createSuspects() {
  const notes = { atWork: crashNotes('Task.atWork'), crashes: crashNotes('Task.crashes') }
  const found = Object.keys(notes.atWork.left)
  /** How often each suspect was at work in a crash; Infinity for a guilty one. */
  const crashes = new Map(Object.entries(notes.crashes.left).map(([key, times]) => [key, Number(times)]))
  // Such crashes come to an end, since each tells more of who is guilty.
  if (found.some(key => crashes.get(key) !== Infinity)) void $mapi.app.forgiveCrash().catch(() => {})
  for (const key of found) {
    const times = (crashes.get(key) ?? 0) + 1
    crashes.set(key, found.length === 1 && times > 1 ? Infinity : times)
  }
  for (const [key, times] of crashes) notes.crashes.set(key, String(times))

  const calmUntil = crashes.size && Date.now() + calmTime
  let aloneUntil = Date.now() + aloneTime
  const atWork = new Set<string>()
  /** The suspects that have begun since. */
  const begun = new Set<string>()

  function rest(key: string, rests: boolean) {
    if (rests) {
      atWork.delete(key)
      notes.atWork.delete(key)
    } else {
      atWork.add(key)
      notes.atWork.set(key, '')
    }
  }

  return {
    crashesOf: (key: string) => crashes.get(key) ?? 0,
    /** Whether nothing else was at work in the crash. */
    wasAlone: (key: string) => found.length === 1 && found[0] === key,

    mayBegin(key: string) {
      if (Date.now() < calmUntil) return false
      if (!crashes.size) return true
      const suspects = [...crashes.keys()]
      const isOneAtWork = suspects.some(one => atWork.has(one))
      if (crashes.has(key)) return !isOneAtWork
      return Date.now() >= aloneUntil || (!isOneAtWork && suspects.every(one => begun.has(one)))
    },

    begin(key: string) {
      const times = crashes.get(key)
      if (times && !begun.has(key)) {
        begun.add(key)
        aloneUntil = Date.now() + aloneTime * 10 ** (times - 1)
      }
      rest(key, false)
    },

    /** A task that only waits for others is not at work. */
    rest,

    /** It has ended: whoever tries it again begins anew. */
    forget(key: string) {
      crashes.delete(key)
      notes.crashes.delete(key)
      rest(key, true)
    },
  }
}
