/** What outside programs ask of the window through the HTTP API. */
import { Fault } from '../contract/fault'
import { createTurns } from './lib/turn'
import { useServerStore } from './server/store'
import type { Runner } from './task/defineRunner'
import { answerHost } from './task/runtime'
import { TaskService } from './task/service'
import { useTaskStore } from './task/store'

interface Answer {
  taskId: string
  /** The step that waits. */
  stage: string
  data: object
}

/** `restored`: the tasks that an earlier run has left are in the queue again. */
export function answerOutsidePrograms(restored: Promise<void>) {
  const inTurn = createTurns()
  answerHost('httpserver:submitTask', ({ biz, taskId }) => {
    const submit = () => submitTask(biz, taskId)
    // Who wants a model server keeps the order of the calls, behind the tasks of before.
    return useTaskStore().get(biz)?.needs ? inTurn('server', () => restored.then(submit)) : submit()
  })
  answerHost('httpserver:continueTask', continueTask)
  answerHost('httpserver:serverReload', () => useServerStore().reloadRecords())
}

async function submitTask(biz: string, taskId: string) {
  try {
    // Its runs have a table and routes of their own.
    if (biz === 'Workflow') throw new Fault('TaskBizNotFound')
    const task = await TaskService.get(taskId)
    const { completeTask } = await import('./completeTask')
    if (task) await TaskService.update(taskId, await completeTask(task))
    await useTaskStore().dispatch(biz, taskId)
  } catch (error) {
    // Its client waits for the end.
    await TaskService.update(taskId, { status: 'fail', statusMsg: String(error), endTime: Date.now() })
    throw error
  }
}

async function continueTask({ taskId, stage, data }: Answer) {
  const task = await TaskService.get(taskId)
  if (!task) throw new Fault(`Task not found: ${taskId}`)
  const { biz, status } = task
  if (status !== 'pause') throw new Fault(`Task is not paused (current status: ${status})`)
  const { questions, answer } = (useTaskStore().get(biz) ?? {}) as Partial<Runner>
  if (!questions?.includes(stage)) throw new Fault(`Unknown stage "${stage}" for biz "${biz}"`)
  await answer!(taskId, data, { step: stage, status: 'queue' })
}
