/** Which tasks wait in line for a free place to work. Their rows say "running" meanwhile. */
import { reactive } from 'vue'
import type { createPlaces } from '../lib/places'

const tasks = new WeakMap<AbortSignal, number>()
/** Each piece of work that has a place or waits for one. */
const works = reactive(new Set<{ taskId?: number; hasBegun: boolean }>())

/** Notes which task the work is for that stops with this signal. */
export const worksFor = (taskId: number, signal: AbortSignal) => void tasks.set(signal, taskId)

export async function inLine<T>(places: ReturnType<typeof createPlaces>, work: () => Promise<T>, signal?: AbortSignal) {
  const own = reactive({ taskId: signal && tasks.get(signal), hasBegun: false })
  works.add(own)
  try {
    return await places(() => {
      own.hasBegun = true
      return work()
    }, signal)
  } finally {
    works.delete(own)
  }
}

export function isInLine(taskId: number) {
  const own = [...works].filter(work => work.taskId === taskId)
  return own.length > 0 && !own.some(work => work.hasBegun)
}
