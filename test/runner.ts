/** Runs tasks of every kind in this process, without a window. `mapi` is to be imported before it. */
import { kinds } from '../app/start/kinds'
import type { Runner } from '../app/task/defineRunner'
import { useTaskStore } from '../app/task/store'

for (const kind of kinds) useTaskStore().register(kind.biz, kind)

export function runnerOf(biz: string) {
  const found = kinds.find(kind => kind.biz === biz)
  if (!found) throw new Error(`${biz} has no line in pages/Apps/index.ts`)
  return found as Runner
}

/** Answers what a workflow would get, or throws what the user reads. `answer` is for a task that asks. */
export async function runTask(biz: string, ask: object, answer = {}): Promise<Record<string, any>> {
  const runner = runnerOf(biz)
  const { taskId, result } = await runner.Run({ title: 'test', ...ask })
  const { code, msg, data } = await result()
  if (code) throw new Error(msg)
  if (data!.status !== 'pause') return data!
  await runner.answer(taskId, answer, { status: 'running' })
  return runTask(biz, { taskId })
}
