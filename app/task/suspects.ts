/**
 * Finds the task whose work crashes the page. All that were at work in a crash are suspects, and begin again one after
 * another. One that is at work in a second crash, and alone in it, is guilty. Quits, kills and reloads count for nothing.
 */
import { crashNotes } from '../lib/crashNotes'

/** For so long after a crash, in milliseconds, nothing begins: a page that crashes by itself is no task's fault. */
const calmTime = 3000
/**
 * For so long others leave a suspect alone that has begun, and ten times as long after each further crash. There may be
 * hundreds: more than five share the time of five.
 */
const aloneTime = 60_000

export function createSuspects() {
  const notes = { atWork: crashNotes('Task.atWork'), crashes: crashNotes('Task.crashes') }
  const { left } = notes.atWork
  /** The last that had begun comes first: before it did, the others had worked without a crash. */
  const found = Object.keys(left).sort((one, other) => Number(left[other]) - Number(left[one]))
  const earlier = new Map(Object.entries(notes.crashes.left).map(([key, times]) => [key, Number(times)]))
  const isGuilty = found.length === 1 && earlier.has(found[0])
  // Such crashes come to an end, since each tells more of who is guilty.
  if (found.some(key => earlier.get(key) !== Infinity)) void $mapi.app.forgiveCrash().catch(() => {})

  /** How often each suspect was at work in a crash, in the order in which they begin; Infinity for a guilty one. */
  const crashes = new Map(found.map(key => [key, isGuilty ? Infinity : (earlier.get(key) ?? 0) + 1]))
  for (const [key, times] of earlier)
    // The guilty one may have been at work in all the crashes of the others.
    if (!crashes.has(key)) crashes.set(key, isGuilty && times < Infinity ? 1 : times)
  for (const [key, times] of crashes) suspect(key, times)
  const turns = new Map([...crashes.keys()].map((key, turn) => [key, turn]))

  const calmUntil = crashes.size && Date.now() + calmTime
  let aloneUntil = Date.now() + aloneTime
  const atWork = new Set<string>()
  /** When each task has begun. */
  const begun = new Map<string, number>()

  function rest(key: string, rests: boolean) {
    if (rests) {
      atWork.delete(key)
      notes.atWork.delete(key)
    } else {
      atWork.add(key)
      notes.atWork.set(key, String(begun.get(key)))
    }
  }

  function suspect(key: string, times: number) {
    if (times > 0) {
      crashes.set(key, times)
      notes.crashes.set(key, String(times))
    } else {
      crashes.delete(key)
      notes.crashes.delete(key)
    }
  }

  function forget(key: string) {
    suspect(key, 0)
    begun.delete(key)
    rest(key, true)
  }

  return {
    areLeft: () => crashes.size > 0,
    crashesOf: (key: string) => crashes.get(key) ?? 0,
    /** Suspects stand before all others. */
    turnOf: (key: string) => turns.get(key) ?? turns.size,
    /** Whether nothing else was at work in the crash. */
    wasAlone: (key: string) => found.length === 1 && found[0] === key,

    mayBegin(key: string) {
      if (Date.now() < calmUntil) return false
      if (!crashes.size || Date.now() >= aloneUntil) return true
      if ([...atWork].some(one => crashes.has(one))) return false
      return crashes.has(key) || [...crashes.keys()].every(one => begun.has(one))
    },

    begin(key: string) {
      const times = crashes.get(key)
      if (times && !begun.has(key))
        aloneUntil = Date.now() + (aloneTime / Math.max(1, crashes.size / 5)) * 10 ** (times - 1)
      begun.set(key, Date.now())
      rest(key, false)
    },

    /** A task that only waits for others is not at work. */
    rest,

    /** It has ended: whoever tries it again begins anew. */
    forget,

    /** It is known to have crashed the page, and has ended. Of the crashes that it was at work in, no other is suspected. */
    blame(guilty: string) {
      const own = earlier.get(guilty) ?? 0
      forget(guilty)
      for (const key of crashes.keys()) suspect(key, (earlier.get(key) ?? 0) - own)
    },
  }
}
