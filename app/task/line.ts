/** Which tasks wait in line for a free place to work. Their rows say "running" meanwhile. */
import { reactive } from 'vue'
import type { createPlaces } from '../lib/places'

interface Waiter {
  taskId: number
  /** Hears whether the task does nothing but wait. */
  rest(rests: boolean): void
}

const waiters = new WeakMap<AbortSignal, Waiter>()
/** Each piece of work that has a place or waits for one. */
const works = reactive(new Set<{ taskId?: number; hasBegun: boolean }>())

/** Notes which task the work is for that stops with this signal. */
export const worksFor = (waiter: Waiter, signal: AbortSignal) => void waiters.set(signal, waiter)

export async function inLine<T>(places: ReturnType<typeof createPlaces>, work: () => Promise<T>, signal?: AbortSignal) {
  const waiter = signal && waiters.get(signal)
  const own = reactive({ taskId: waiter?.taskId, hasBegun: false })
  const tell = () => waiter?.rest(isInLine(waiter.taskId))
  works.add(own)
  tell()
  try {
    return await places(() => {
      own.hasBegun = true
      tell()
      return work()
    }, signal)
  } finally {
    works.delete(own)
    tell()
  }
}

export function isInLine(taskId: number) {
  const own = [...works].filter(work => work.taskId === taskId)
  return own.length > 0 && !own.some(work => work.hasBegun)
}
