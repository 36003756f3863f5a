/** A node that submits a task, and waits until it has ended or stops for the user. */
import { translate } from '../lang'
import type { Runner } from '../task/defineRunner'
import { taskErrorMessage } from '../lib/error'
import { useTaskStore } from '../task/store'
import { TaskService } from '../task/service'
import type { NodeRunContext, NodeRunParams, NodeRunResult } from './scheduler'

export async function runNodeAsTask<Ask>(
  { signal, updateNodeRunData }: NodeRunContext,
  { node, runData }: NodeRunParams,
  { biz, Run }: Runner<Ask>,
  ask: Parameters<Runner<Ask>['Run']>[0],
  outputs: (data: Record<string, any>) => Record<string, any>,
): Promise<NodeRunResult> {
  // In a continued run the task of the last attempt goes on.
  const note = (taskId: number) => updateNodeRunData(node.id, { taskId })
  const former = runData.taskId ?? (await tryAgain(runData.failedTaskId))
  if (former) await note(former)
  const { taskId, result } = await Run({ ...ask, taskId: former, note })

  async function cancelTask() {
    const task = await TaskService.get(taskId)
    if (task && ['queue', 'wait', 'running'].includes(task.status)) useTaskStore().requestCancel(biz, taskId)
  }
  if (signal.aborted) await cancelTask()
  signal.addEventListener('abort', cancelTask)
  const { code, msg, data } = await result()
  signal.removeEventListener('abort', cancelTask)

  const end = { runOutputs: {}, runData: { taskId } }
  if (code === 0 && data?.status === 'success') return { ...end, status: 'success', runOutputs: outputs(data) }
  if (code === 0 && data?.status === 'pause')
    return { ...end, status: 'pause', pauseByType: 'task', pauseById: String(taskId) }
  return { ...end, status: 'error', statusMsg: taskErrorMessage(msg) || translate('error.taskFailed') }
}

/** The failed task goes on where it stopped, with all that the user has decided and models have made for it. */
async function tryAgain(id?: number) {
  const task = id ? await TaskService.get(id) : null
  if (task?.status === 'fail') await TaskService.retry(task)
  return task?.id
}
