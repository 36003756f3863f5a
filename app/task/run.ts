/** What a task kind is handed for one call of its `runFunc`, and how the queue ends it. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import type { ChangeType } from './change'
import { worksFor } from './line'
import {
  changeRow,
  updateDelayAndFireChange,
  updatePercent,
  updateRow,
  writeText,
  type PlacedText,
  type TaskRecord,
  type TaskStatus,
  type TaskUpdates,
} from './row'

/** How the task ends is for `successFunc` and `failFunc` to write. */
type RunUpdates = Omit<TaskUpdates, 'status'> & { status?: Exclude<TaskStatus, 'success' | 'fail'> }

/** Once the run is over, because the task ended or was given up, its writes are dropped. */
export interface TaskRun {
  /** Aborts when the task is cancelled, timed out or has failed: whatever works for it must stop. */
  readonly signal: AbortSignal
  readonly over: boolean
  /** Throws once the task is to stop. Call it between steps and within long loops. */
  cancelCheck(): void
  update(updates: RunUpdates, option?: { mergeResult?: boolean }): Promise<unknown>
  /** The same, made from what the row holds by then: the user may have changed it. */
  change(make: (row: TaskRecord) => RunUpdates | undefined): Promise<void>
  /**
   * Writes one text into `jobResult`, if the other one is still there, and answers whether it was. `change` has the whole
   * row come to the page and go back: for a novel that takes longer than to speak a sentence.
   */
  writeText(text: PlacedText, other: PlacedText): Promise<boolean>
  /** From 0 to 1; may be called as often as you like, as may `updateDelayAndFireChange`. */
  updatePercent(percent: number): void
  updateDelayAndFireChange(updates: RunUpdates, type?: ChangeType): void
  /** Says that the task only waits for others, or works again: what happens meanwhile is not its fault. */
  rest(rests: boolean): void
}

export const taskCancelled = () => new Fault(translate('task.cancelled'))

/** `lookForCancel` stops the run when a cancel was asked for. */
export function openRun(bizId: number, lookForCancel: () => void, tellRest: TaskRun['rest']) {
  const controller = new AbortController()
  let over = false
  const rest = (rests: boolean) => void (over || tellRest(rests))
  worksFor({ taskId: bizId, rest }, controller.signal)
  const run: TaskRun = {
    signal: controller.signal,
    get over() {
      return over
    },
    cancelCheck() {
      if (!over) lookForCancel()
      if (over) throw taskCancelled()
    },
    update: (updates, option) => updateRow(bizId, updates, { ...option, run }),
    change: make => changeRow(bizId, make, { run }),
    writeText: (text, other) => writeText(bizId, text, other, { run }),
    updatePercent: percent => void updatePercent(bizId, percent, { run }),
    updateDelayAndFireChange: (updates, type) => void updateDelayAndFireChange(bizId, updates, type, { run }),
    rest,
  }
  return {
    run,
    /** Nothing that the run still writes counts. */
    close: () => void (over = true),
    /** Ends whatever works for the run, and closes it. */
    stop() {
      over = true
      controller.abort(taskCancelled())
    },
  }
}
