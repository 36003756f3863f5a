/** Which model server a task keeps busy. */
import { namedServerKey } from '../../contract/record'
import { useServerStore } from '../server/store'
import { hasAnswer, TaskService } from '../task/service'

/**
 * The key of the server that the task needs for itself, so that a long queue never asks a busy server in vain. It is
 * named by the row, or by what the form of a function has given. Providers of speech answer any number of calls at once,
 * and a task that has its answer asks nobody.
 */
export async function neededServer(bizId: number, functionName = ''): Promise<string | undefined> {
  const task = await TaskService.get(bizId)
  if (!task || hasAnswer(task)) return
  const { serverName, serverVersion } = (functionName ? task.modelConfig[functionName] : task) ?? {}
  if (!serverName || !serverVersion) return
  const servers = useServerStore()
  if (servers.getByNameVersion(serverName, serverVersion)?.type === 'api') return
  return namedServerKey({ serverName, serverVersion })
}
