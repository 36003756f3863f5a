/** Waiting for the end of a task that somebody else runs. */
import { faultText } from '../../contract/fault'
import type { Result } from '../../contract/record'
import { translate } from '../lang'
import { offChange, onChange } from './change'
import { taskTable, type TaskRecord } from './row'

interface TaskEnd {
  status: 'success' | 'pause'
  [more: string]: any
}

/**
 * Answers a function that waits until the task has succeeded, failed or stopped for the user. `onSuccess` copies what
 * the caller needs from the row into the answer.
 */
export async function waitTaskResult(
  taskId: number | string,
  onSuccess?: (data: TaskEnd, record: TaskRecord) => unknown,
): Promise<() => Promise<Result<TaskEnd>>> {
  const id = Number(taskId)
  const first = await taskTable.get(id)
  if (!first) throw new Error(translate('error.taskNotFound'))

  async function look(): Promise<Result<TaskEnd> | null> {
    const record = await taskTable.get(id)
    if (!record) return { code: -1, msg: translate('error.taskNotFound') }
    if (record.status === 'pause') return { code: 0, msg: '', data: { status: 'pause' } }
    if (record.status === 'fail') return { code: -1, msg: record.statusMsg || translate('error.taskFailed') }
    if (record.status !== 'success') return null
    const data: TaskEnd = { status: 'success' }
    await onSuccess?.(data, record)
    return { code: 0, msg: 'ok', data }
  }

  return () =>
    new Promise(resolve => {
      let ended = false
      let turn = Promise.resolve()
      // One look after the other, so that `onSuccess` is called once.
      const check = () => (turn = turn.then(lookOnce))
      async function lookOnce() {
        if (ended) return
        const end = await look().catch(error => ({
          code: -1,
          msg: faultText(error) || translate('error.getTaskFailed'),
        }))
        if (!end) return
        ended = true
        offChange(first!.biz, listener)
        resolve(end)
      }
      const listener = (bizId: number) => void (bizId === id && check())
      onChange(first.biz, listener)
      void check()
    })
}
