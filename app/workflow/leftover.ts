/** What runs have made goes with their records: the tasks of their nodes, which stand in no other list, and their files. */
import { onlyHubFiles, removeUnusedFiles } from '../lib/hub'
import { TaskType } from '../task/row'
import { TaskService } from '../task/service'
import type { WorkflowDocument } from './document'
import { collectStrings } from './value'

const tasksOf = (documents: WorkflowDocument[]) => {
  const runData = documents.flatMap(({ nodes = [] }) => nodes.map(({ properties }) => properties?.runData ?? {}))
  return new Set(runData.flatMap(({ taskId, failedTaskId }) => [Number(taskId), Number(failedTaskId)]))
}

/** Leaves what the documents that are kept name, or anything else. */
export async function removeLeftovers(documents: WorkflowDocument[], kept: WorkflowDocument[] = []) {
  const wanted = tasksOf(kept)
  for (const id of tasksOf(documents)) {
    const task = id && !wanted.has(id) ? await TaskService.get(id) : null
    if (task?.type === TaskType.System) await TaskService.delete(task)
  }
  const isPath = (text: string) => text.length > 4 && /[/\\].*\.[a-z\d]{2,5}$/is.test(text)
  const files = await onlyHubFiles([...new Set(collectStrings(documents).filter(isPath))])
  await removeUnusedFiles(files, 'workflow_log')
}
