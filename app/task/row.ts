/** The row of a task in `data_task`: read, written one change after another, and held back while changes come fast. */
import { mergeDeep } from '../lib/object'
import { openTable } from '../lib/table'
import { throttleByKey } from '../lib/throttle'
import { createTurns } from '../lib/turn'
import { fireChange, type ChangeType } from './change'

export const TaskType = { User: 1, System: 2 } as const
export type TaskType = (typeof TaskType)[keyof typeof TaskType]

/**
 * "running" also while it waits in line for a free place, which `isInLine` tells. "pause" waits for the user, whom
 * `statusMsg` then tells what to do.
 */
export type TaskStatus = 'queue' | 'wait' | 'running' | 'success' | 'fail' | 'pause'

export interface TaskRecord {
  id: number
  /** Seconds. */
  createdAt: number
  updatedAt: number
  /** The task kind. */
  biz: string
  type: TaskType
  title: string
  status: TaskStatus
  statusMsg: string | null
  /** Milliseconds, as is `endTime`. */
  startTime: number | null
  endTime: number | null
  serverName: string | null
  serverTitle: string | null
  serverVersion: string | null
  param: Record<string, any>
  /** What the steps left: `step`, and one entry for each step. */
  jobResult: Record<string, any>
  /** Inputs and choices. */
  modelConfig: Record<string, any>
  result: Record<string, any>
}

export type TaskUpdates = Partial<TaskRecord>

interface UpdateOption {
  /** False replaces `result` and `jobResult`, true lays the new values over the old ones. */
  mergeResult?: boolean
  /** Drops the write when the row shows that the task has ended, or waits for the user. */
  unlessEnded?: boolean
  /** Drops the write once this run is over. */
  run?: { readonly over: boolean }
}

const json = ['param', 'jobResult', 'modelConfig', 'result']
const columns =
  'id createdAt updatedAt biz type title status statusMsg startTime endTime serverName serverTitle serverVersion'

export const taskTable = openTable<TaskRecord>('data_task', [...columns.split(' '), ...json], json)

/** Changes of one row follow one another, so that each merges into what the one before it left. */
const inTurn = createTurns<number>()

/** Answers the row's kind when the row had to be read. */
export function updateRow(id: number | string, updates: TaskUpdates, option: UpdateOption = {}) {
  const { mergeResult = true, unlessEnded, run } = option
  return inTurn(Number(id), async (): Promise<{ biz: string | null }> => {
    if (run?.over) return { biz: null }
    const merged = (['result', 'jobResult'] as const).filter(key => updates[key])
    if (!merged.length && !updates.startTime && !unlessEnded) {
      await taskTable.update(id, { ...updates })
      return { biz: null }
    }
    const row = await taskTable.get(id)
    if (!row || (unlessEnded && ['success', 'fail', 'pause'].includes(row.status))) return { biz: null }
    const fields: Record<string, any> = { ...updates }
    if (mergeResult) for (const key of merged) fields[key] = mergeDeep(row[key], updates[key])
    await taskTable.update(id, fields)
    return { biz: row.biz }
  })
}

/** What `change` makes of the row as it stands when its turn comes. Nothing is written when that is nothing. */
export function changeRow(
  id: number | string,
  change: (row: TaskRecord) => TaskUpdates | undefined,
  { run, mergeResult = true }: UpdateOption = {},
) {
  return inTurn(Number(id), async () => {
    const row = run?.over ? null : await taskTable.get(id)
    const updates = row && change(row)
    if (!updates) return
    const merged = mergeResult && updates.jobResult && { jobResult: mergeDeep(row.jobResult, updates.jobResult) }
    await taskTable.update(id, { ...updates, ...merged })
  })
}

/** A text within `jobResult`, whose place is such as "$.Cut.files[2]". */
export interface PlacedText {
  place: string
  text: string
}

const isThere = 'id = ? AND json_extract(jobResult, ?) = ?'

export const holdsText = async (id: number, { place, text }: PlacedText) =>
  (await taskTable.count(isThere, [id, place, text])) > 0

/** Answers whether it was written, which it is only while the other text is there. */
export const writeText = (id: number, { place, text }: PlacedText, other: PlacedText, { run }: UpdateOption = {}) =>
  inTurn(id, async () => {
    const sql = `UPDATE ${taskTable.name} SET jobResult = json_set(jobResult, ?, ?) WHERE ${isThere}`
    return !run?.over && (await $mapi.db.update(sql, [place, text, id, other.place, other.text])) > 0
  })

// What comes late, or comes from work that should have stopped, must not bring an ended task back.

/** From 0 to 1. */
export const updatePercent = throttleByKey(async (id: number, percent: number, option?: UpdateOption) => {
  const { biz } = await updateRow(id, { result: { percent } }, { ...option, unlessEnded: true })
  if (biz) fireChange({ biz, bizId: id }, 'change')
}, 3000)

export const updateDelayAndFireChange = throttleByKey(
  async (id: number, updates: TaskUpdates, type: ChangeType = 'running', option?: UpdateOption) => {
    const { biz } = await updateRow(id, updates, { ...option, unlessEnded: true })
    if (biz) fireChange({ biz, bizId: id }, type)
  },
  1000,
)

/** Writes now what was held back for the row. */
export async function flushRow(id: number) {
  await Promise.all([updatePercent.flush(id), updateDelayAndFireChange.flush(id)])
}
