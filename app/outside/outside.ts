/** What outside programs ask of the window through the HTTP API. */
import { isRecord } from '../../contract/data'
import { Fault } from '../../contract/fault'
import type { PageCalls } from '../../contract/message'
import { createTurns } from '../lib/turn'
import { useServerStore } from '../server/store'
import type { Runner } from '../task/defineRunner'
import { answerHost } from '../task/runtime'
import type { TaskRecord } from '../task/row'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'

/** `restored`: the tasks that an earlier run has left are in the queue again. */
export function answerOutsidePrograms(restored: Promise<void>) {
  const inTurn = createTurns()
  TaskService.registerCompletion(complete)
  answerHost('httpserver:submitTask', ({ biz, taskId }) => {
    const submit = () => submitTask(biz, taskId)
    // Who wants a model server keeps the order of the calls, behind the tasks of before.
    return useTaskStore().get(biz)?.needs ? inTurn('server', () => restored.then(submit)) : submit()
  })
  // Of two answers at once the second finds that the task no longer waits.
  answerHost('httpserver:continueTask', answer => inTurn(`task ${answer.taskId}`, () => continueTask(answer)))
  answerHost('httpserver:serverReload', async () => {
    await useServerStore().reloadRecords()
    return { ok: true }
  })
}

async function submitTask(biz: string, taskId: string) {
  const task = await TaskService.get(taskId)
  // A page that has just started may have found it in the table, and be done with it.
  if (task && task.status !== 'queue') return { taskId }
  if (task) await complete(task)
  await useTaskStore().dispatch(biz, taskId)
  return { taskId }
}

/** Whoever waits for a task that cannot begin reads why in its row. */
async function complete(task: TaskRecord) {
  const { biz, id } = task
  try {
    // The runs of workflows have a table and routes of their own.
    if (biz === 'Workflow' || !useTaskStore().get(biz)) throw new Fault('TaskBizNotFound')
    const { completeTask } = await import('./completeTask')
    await TaskService.update(id, { endTime: 0, ...(await completeTask(task)) })
  } catch (error) {
    const jobResult = { isIncomplete: true }
    await TaskService.update(id, { status: 'fail', statusMsg: String(error), endTime: Date.now(), jobResult })
    throw error
  }
}

/** For tasks that were accepted while there was no window to take them, before they are in the queue again. */
export async function completeLeftTasks() {
  for (const task of await TaskService.listIncomplete()) await complete(task).catch(() => {}) // its row tells
}

/** Refused, the task still waits: its client can answer better. */
function checkLists(lists: Record<string, object>, data: Record<string, unknown>) {
  for (const [name, example] of Object.entries(lists)) {
    const list = data[name] ?? []
    const isGood = (entry: unknown) =>
      isRecord(entry) && Object.entries(example).every(([field, value]) => typeof entry[field] === typeof value)
    if (!Array.isArray(list) || !list.every(isGood))
      throw new Fault(`"${name}" must be a list of entries like ${JSON.stringify(example)}`)
  }
}

async function continueTask({ taskId, stage, data }: PageCalls['httpserver:continueTask']) {
  const task = await TaskService.get(taskId)
  if (!task) throw new Fault(`Task not found: ${taskId}`)
  const { biz, status } = task
  if (status !== 'pause') throw new Fault(`Task is not paused (current status: ${status})`)
  const { questions, answer } = (useTaskStore().get(biz) ?? {}) as Partial<Runner>
  if (!questions || !Object.hasOwn(questions, stage)) throw new Fault(`Unknown stage "${stage}" for biz "${biz}"`)
  checkLists(questions[stage], data)
  await answer!(taskId, data, { step: stage, status: 'queue' })
}
