/** Who of the tasks that have begun stands in line until there is a place to work. Their rows say "running" meanwhile. */
import { reactive } from 'vue'
import type { createPlaces } from '../lib/places'

const tasks = new WeakMap<AbortSignal, number>()
/** What is done for tasks at the moment, or waits to be. */
const works = reactive(new Set<{ taskId?: number; hasBegun: boolean }>())

/** All that hears this signal works for the task. */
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
