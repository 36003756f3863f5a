/** The queue in the storage document `task`, for the next run of the page. */
import { sleep } from '../lib/wait'
import { keyOf, type TaskQueueRecord } from './queueRecord'

/**
 * Why an earlier run of the page gave tasks up, by `keyOf`: perhaps it had no time to write it into their rows. No other
 * record starts again: the rows say what is unfinished.
 */
export async function loadGivenUp() {
  const stored = await $mapi.storage.get<TaskQueueRecord[]>('task', 'records', [])
  return new Map(stored.filter(({ status }) => status === 'fail').map(record => [keyOf(record), record.msg]))
}

/**
 * Stores the queue as it is by then; changes that come meanwhile go into one more write. The whole is written each time,
 * so a long queue is written less often.
 */
export function createSaver(records: () => TaskQueueRecord[]) {
  let saving = false
  let stale = false
  return async () => {
    stale = true
    if (saving) return
    saving = true
    while (stale) {
      stale = false
      await $mapi.storage.set('task', 'records', records()).catch(error => console.error('Task.Sync.Error', error))
      await sleep(records().length)
    }
    saving = false
  }
}
