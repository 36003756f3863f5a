/** Rows for the main window's tasks and workflows, and what their columns hold. */
import { jsonOf, recordOf } from '../../contract/data'
import type { SqlValue } from '../../contract/request'
import { db } from '../db'
import type { Fields } from './reply'

/** Answers the new id. Objects become JSON. */
export function insertRow(table: 'data_task' | 'workflow' | 'workflow_log', row: Record<string, SqlValue | object>) {
  const columns = Object.keys(row)
  const marks = columns.map(() => '?').join(', ')
  const values = Object.values(row).map(value => (typeof value === 'object' && value ? JSON.stringify(value) : value))
  return db.insert(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${marks})`, values as SqlValue[])
}

interface NewTask {
  biz: string
  title: string
  param: object
  modelConfig: object
  /** The model server, when the caller has chosen one. */
  serverName?: string
  serverTitle?: string
  serverVersion?: string
}

/** Queues a task of the user; answers its id. */
export function insertTask({ serverName = '', serverTitle = '', serverVersion = '', ...task }: NewTask) {
  const row = { ...task, serverName, serverTitle, serverVersion, jobResult: {}, result: {} }
  return String(insertRow('data_task', { ...row, status: 'queue', startTime: Date.now(), type: 1 }))
}

/** The object that a column holds as JSON; a damaged one is empty. */
export const parseColumn = (text: string): Fields => recordOf(jsonOf(text))
