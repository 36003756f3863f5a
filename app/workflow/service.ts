/** Saved workflows and their runs, as pages handle them. */
import { createdBetween, openTable } from '../lib/table'
import { StringUtil } from '../lib/text'
import { TimeUtil } from '../lib/time'
import { createTurns } from '../lib/turn'
import { completeDocument, type WorkflowDocument, type WorkflowRunStatus } from './document'
import { removeTasks } from './leftover'
import { overlayRunState } from './runState'
import { writeDocument } from './writeDocument'

export interface WorkflowRecord {
  id: number
  /** Seconds. Nothing renews `updatedAt`. */
  createdAt: number
  updatedAt: number
  name: string
  /** What the user has drawn, with the state of the newest run. */
  data: WorkflowDocument
}

/** One run. */
export interface WorkflowLogRecord {
  id: number
  /** Seconds. */
  createdAt: number
  updatedAt: number
  workflowId: number
  name: string
  /** Counts the runs of one workflow. Runs that the HTTP API has started have none. */
  seqId: number | null
  /** What a paused run waits for: "task", and the id of the task. Both stay when the run goes on. */
  pauseByType: string
  pauseById: string
  data: WorkflowDocument
  status: WorkflowRunStatus
  statusMsg: string | null
  /** Milliseconds. */
  startTime: number
  /** 0 while the run has not ended. */
  endTime: number
}

/** As lists show it: the documents of hundreds take seconds to read. */
export type Listed<Row> = Omit<Row, 'data'>

const common = ['id', 'createdAt', 'updatedAt', 'name', 'data']
const workflows = openTable<WorkflowRecord>('workflow', [...common, 'thumb'], ['data'])
const columns = 'workflowId seqId pauseByType pauseById status statusMsg startTime endTime'.split(' ')
const runs = openTable<WorkflowLogRecord>('workflow_log', [...common, ...columns], ['data'])

/** The workflow as it is drawn, and as each of its runs has left it. One that cannot be read can still be deleted. */
async function documentsOf(workflowId: number) {
  const rows = [await workflows.select('id = ?', [workflowId]), await runs.select('workflowId = ?', [workflowId])]
  return rows.flat().map(({ data }) => data)
}

/** A save of the user and the state that a run adds never overwrite each other. */
const inTurn = createTurns<number>()

export const WorkflowService = {
  tableName: () => workflows.name,
  get: workflows.get,
  /** Newest first. */
  list: (): Promise<Listed<WorkflowRecord>[]> =>
    $mapi.db.select('SELECT id, createdAt, updatedAt, name FROM workflow ORDER BY updatedAt DESC, id DESC'),
  insert: (fields: Pick<WorkflowRecord, 'name' | 'data'>) => workflows.insert(['name', 'data'], { ...fields }),
  update: (id: number | string, { data, ...fields }: Pick<WorkflowRecord, 'name' | 'data'>) =>
    inTurn(Number(id), () => writeDocument(workflows.name, id, data, fields)),
  /** With all its runs, and the tasks and files that only they name. */
  async delete(id: number) {
    const documents = await documentsOf(id)
    await $mapi.db.delete(`DELETE FROM ${runs.name} WHERE workflowId = ?`, [id])
    await workflows.remove(id)
    await removeTasks(documents)
  },
  count: () => workflows.count('1', []),

  /** Shows how the newest run stands, whatever the user has drawn meanwhile. */
  showRun: (run: WorkflowLogRecord) =>
    inTurn(run.workflowId, async () => {
      const isNewest = !(await runs.count('workflowId = ? AND id > ?', [run.workflowId, run.id]))
      const workflow = isNewest && (await workflows.get(run.workflowId))
      if (!workflow) return
      const data = overlayRunState(completeDocument(workflow.data), run.data)
      await writeDocument(workflows.name, workflow.id, data, {})
    }),
}

/** All of a run but its document. */
const listed = `id, createdAt, updatedAt, name, ${columns}`

export const WorkflowLogService = {
  tableName: () => runs.name,
  get: runs.get,
  getListed: (id: number): Promise<Listed<WorkflowLogRecord> | undefined> =>
    $mapi.db.first(`SELECT ${listed} FROM workflow_log WHERE id = ?`, [id]) as Promise<any>,

  /** The newest run that waits for this, or did. */
  getByPause: (type: string, id: number | string) =>
    runs.first('pauseByType = ? AND pauseById = ? ORDER BY createdAt DESC, id DESC', [type, String(id)]),
  getLatestByWorkflowId: (workflowId: number) =>
    runs.first('workflowId = ? ORDER BY createdAt DESC, id DESC', [workflowId]),
  /** Newest first, as is the next one. */
  listByWorkflowId: (workflowId: number): Promise<Listed<WorkflowLogRecord>[]> =>
    $mapi.db.select(`SELECT ${listed} FROM workflow_log WHERE workflowId = ? ORDER BY createdAt DESC, id DESC`, [
      workflowId,
    ]),
  /** Runs that have not ended. Those that are "idle" were accepted, but have not begun. */
  listOpen: () => runs.select(`status IN ('idle', 'running') ORDER BY id DESC`, []),

  /** The tasks that runs wait for although they have succeeded. */
  async listFinishedPauses(): Promise<string[]> {
    const rows = await $mapi.db.select(
      `SELECT DISTINCT pauseById FROM ${runs.name} WHERE status = 'pause' AND pauseByType = 'task'
      AND pauseById IN (SELECT CAST(id AS TEXT) FROM data_task WHERE status = 'success')`,
    )
    return rows.map(({ pauseById }) => pauseById)
  },

  /** The database counts the runs, so that two that begin together get numbers of their own. */
  insert(run: Pick<WorkflowLogRecord, 'workflowId' | 'data'> & { name?: string }): Promise<number> {
    const name = run.name || `${TimeUtil.datetimeString()}_${StringUtil.random(4)}`
    return $mapi.db.insert(
      `INSERT INTO workflow_log (workflowId, name, data, status, startTime, endTime, seqId)
      SELECT ?, ?, ?, 'idle', ?, 0, coalesce(max(seqId), 0) + 1 FROM workflow_log WHERE workflowId = ?`,
      [run.workflowId, name, JSON.stringify(withoutRuntime(run.data)), Date.now(), run.workflowId],
    )
  },

  async update(id: number | string, { data, ...fields }: Partial<WorkflowLogRecord>) {
    if (data) await writeDocument(runs.name, id, withoutRuntime(data), fields)
    else await runs.update(id, fields)
  },

  /** Times in seconds; 0 leaves that end open. */
  count(start = 0, end = 0) {
    const bounds = createdBetween(start, end)
    return runs.count(
      ['1', ...bounds.map(([sql]) => sql)].join(' AND '),
      bounds.map(([, time]) => time),
    )
  },

  /** The tasks and files that only this run names go with it. */
  async delete(id: number) {
    const [run] = await runs.select('id = ?', [id])
    await runs.remove(id)
    if (run) await removeTasks([run.data])
  },
}

const withoutRuntime = (document: WorkflowDocument): WorkflowDocument => ({
  ...document,
  nodes: document.nodes?.map(({ properties: { runRuntime: _, ...properties }, ...node }) => ({ ...node, properties })),
})
