/** The tasks of their nodes, which stand in no other list, go with the records of runs. */
import { TaskType } from '../task/row'
import { TaskService } from '../task/service'
import type { WorkflowDocument } from './document'

const tasksOf = (documents: WorkflowDocument[]) => {
  const runData = documents.flatMap(({ nodes = [] }) => nodes.map(({ properties }) => properties?.runData ?? {}))
  return new Set(runData.flatMap(({ taskId, failedTaskId }) => [Number(taskId), Number(failedTaskId)]))
}

/** The documents' rows are gone by then, or name what is `kept`. What any other row names stays. */
export async function removeTasks(documents: WorkflowDocument[], kept?: WorkflowDocument) {
  const wanted = tasksOf(kept ? [kept] : [])
  for (const id of tasksOf(documents)) {
    const task = id && !wanted.has(id) && !(await isNamed(id)) ? await TaskService.get(id) : null
    if (task?.type === TaskType.System) await TaskService.delete(task)
  }
}

/** As "taskId" or "failedTaskId". */
async function isNamed(taskId: number) {
  const select = (table: string) => `SELECT 1 FROM ${table} WHERE data GLOB '*askId":${taskId}[,}]*'`
  return !!(await $mapi.db.first(`${select('workflow')} UNION ALL ${select('workflow_log')} LIMIT 1`))
}
