/** Where the queue stands with one run of a task. What the task is lives in its row. */
import { StringUtil } from '../lib/text'

export type TaskId = number | string

/** As it stands in the storage document `task`. Times are milliseconds, 0 means at once or none. */
export interface TaskQueueRecord {
  id: string
  status: 'queue' | 'running' | 'querying' | 'success' | 'fail' | 'delete'
  msg: string
  biz: string
  bizId: number
  bizParam: any
  needs?: string
  runStart: number
  /** By `performance.now()`, as `queryAfter`: the system's clock may be set back by hours. */
  runAfter: number
  runCalling: boolean
  queryAfter: number
  queryInterval: number
  queryCalling: boolean
  successCalling: boolean
  timeout: number
  /** How often the page's process has ended under it. */
  interruptions: number
}

export interface DispatchOption {
  /** Longest time of one attempt, in milliseconds. */
  timeout?: number
  queryInterval?: number
  status?: TaskQueueRecord['status']
  /** Why it failed, with the status "fail". */
  msg?: string
  runStart?: number
}

export const makeRecord = (biz: string, bizId: TaskId, bizParam: any, option: DispatchOption): TaskQueueRecord => ({
  id: `${biz}-${Date.now()}-${StringUtil.random(8)}`,
  status: 'queue',
  msg: '',
  biz,
  bizId: Number(bizId),
  bizParam,
  runStart: 0,
  runAfter: 0,
  runCalling: false,
  queryAfter: 0,
  queryInterval: 5000,
  queryCalling: false,
  successCalling: false,
  timeout: 24 * 3600_000,
  interruptions: 0,
  ...option,
})

/** The same for every record of one task. */
export const keyOf = ({ biz, bizId }: { biz: string; bizId: TaskId }) => `${biz}-${bizId}`
