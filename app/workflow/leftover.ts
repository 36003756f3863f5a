/** The tasks of their nodes, which stand in no other list, go with the records of runs. */
import { TaskType } from '../task/row'
import { TaskService } from '../task/service'
import type { WorkflowDocument } from './document'

const tasksOf = (documents: WorkflowDocument[]) => {
  const runData = documents.flatMap(({ nodes = [] }) => nodes.map(({ properties }) => properties?.runData ?? {}))
  return new Set(runData.flatMap(({ taskId, failedTaskId }) => [Number(taskId), Number(failedTaskId)]))
}

/** The documents' rows are gone by then, or name what is `kept`. What any other run names stays. */
export async function removeTasks(documents: WorkflowDocument[], kept?: WorkflowDocument) {
  const wanted = tasksOf(kept ? [kept] : [])
  for (const id of tasksOf(documents)) {
    const task = id && !wanted.has(id) && !(await isNamed(id)) ? await TaskService.get(id) : null
    if (task?.type === TaskType.System) await TaskService.delete(task)
  }
}

/** As "taskId" or "failedTaskId". Workflows only show what their newest run names. */
const isNamed = async (taskId: number) =>
  !!(await $mapi.db.first(`SELECT 1 FROM workflow_log WHERE data GLOB '*askId":${taskId}[,}]*' LIMIT 1`))
