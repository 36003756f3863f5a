/** `/api/workflow`: run workflows, saved ones or sent ones, and wait for their end. */
import { Router } from 'express'
import { isRecord, jsonOf, listOf, recordOf } from '../../contract/data'
import { TimeUtil } from '../../service/text'
import { db, hubFiles } from '../db'
import { tellMainWindow } from './main-window'
import { dataRoute, pollUntilDone, Refusal, required, type Fields } from './reply'
import { insertRow, parseColumn } from './row'

/** The name of a workflow that was sent to be run begins with it. */
const testName = '_test_'

/** What a node lacks is added when it runs; what is none would stop the run without an end. */
function isWorkflow({ nodes, edges }: Fields) {
  const isList = (value: unknown) => Array.isArray(value) && value.every(isRecord)
  return isList(nodes) && isList(edges ?? []) && isList(nodes.map((node: Fields) => node.properties ?? {}))
}

/** Gives the main window a run of the workflow; answers the ids of both. */
function submitRun(workflowId: number, name: string, document: Fields) {
  const createdAt = TimeUtil.timestamp()
  const workflowLogId = String(
    insertRow('workflow_log', {
      createdAt,
      updatedAt: createdAt,
      workflowId,
      name,
      // A caller may send what an earlier run has answered.
      data: { ...document, status: 'idle', params: undefined },
      status: 'idle',
      startTime: Date.now(),
      endTime: 0,
    }),
  )
  void tellMainWindow('httpserver:submitWorkflow', { workflowLogId }, 'submitWorkflow')
  return { workflowLogId, workflowId: String(workflowId) }
}

export const workflowRoutes = Router()

workflowRoutes.post(
  '/list',
  dataRoute(() => ({
    list: db.select('SELECT id, name, createdAt, updatedAt FROM workflow ORDER BY createdAt DESC, id DESC'),
  })),
)

workflowRoutes.post(
  '/run',
  dataRoute(({ data }) => {
    if (!isWorkflow(recordOf(data))) throw new Refusal('Missing workflow data')
    const createdAt = TimeUtil.timestamp()
    const name = testName + createdAt
    return submitRun(insertRow('workflow', { createdAt, updatedAt: createdAt, name, data }), name, data)
  }),
)

workflowRoutes.post(
  '/run-named',
  dataRoute(fields => {
    const name = required(fields, 'name')
    const found = db.first('SELECT id, data FROM workflow WHERE name = ? ORDER BY createdAt DESC, id DESC', [name])
    if (!found) throw new Refusal(`Workflow not found: ${name}`, 404)
    return submitRun(found.id, name, parseColumn(found.data))
  }),
)

/** Holds the request for up to 10 seconds; the client asks again while the answer is "pending". */
workflowRoutes.post(
  '/query',
  dataRoute(async fields => {
    const id = required(fields, 'workflowLogId')
    const look = async () => {
      const run = db.first('SELECT status, statusMsg, data FROM workflow_log WHERE id = ?', [id])
      if (!run) return { status: 'error', statusMsg: 'Not found' }
      const { status, statusMsg, data } = run
      return ['success', 'error', 'pause'].includes(status)
        ? { status, statusMsg, logData: jsonOf(data) ?? null }
        : null
    }
    const { result } = await pollUntilDone<Fields>(look, 10_000, 500)
    return result ?? { status: 'pending' }
  }),
)

/** What the runs have made stays, as do their tasks: the program that has sent them may still use it. */
workflowRoutes.post(
  '/cleanup-test',
  dataRoute(() => {
    // The editor gives new workflows these names, too: those in which the user has drawn something stay.
    const unnamed = db.select('SELECT id, data FROM workflow WHERE name IN (?, ?)', ['新建工作流', 'New Workflow'])
    const empty = unnamed.filter(({ data }) => listOf(parseColumn(data).nodes).every(node => node?.type === 'Start'))
    const sent = db.select('SELECT id FROM workflow WHERE substr(name, 1, ?) = ?', [testName.length, testName])
    const ids = [...sent, ...empty].map(({ id }) => id)
    hubFiles.keepWhile(() => {
      for (const id of ids) {
        db.delete('DELETE FROM workflow_log WHERE workflowId = ?', [id])
        db.delete('DELETE FROM workflow WHERE id = ?', [id])
      }
    })
    return { deleted: ids.length }
  }),
)
