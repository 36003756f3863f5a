/** Brings the task kinds to life when the main window's page starts, and takes up what was left unfinished. */
import { faultText } from '../../contract/fault'
import type { PageCalls } from '../../contract/message'
import { useTaskStore } from './store'
import type { TaskBiz } from './queue'
import { TaskService, type TaskCleaner } from './service'

export interface TaskKind extends TaskBiz {
  biz: string
  cleaner?: TaskCleaner
  outside?: OutsideTask
}

type Ask = Record<string, any>

/** What a kind tells of tasks that come from outside programs, which leave out what a form would have filled in. */
interface OutsideTask {
  /** The function of a model that does all of the task's work, and the key of the server that is asked for, if any. */
  model?(ask: Ask): { functionName: string; serverKey?: unknown }
  /** All that the task is asked for but its models; `param` is for these. */
  complete?(ask: Ask, param: object): Ask | Promise<Ask>
}

/** The model servers, which most tasks need. */
interface Servers {
  waitReady(): Promise<void>
}

/** Answers when everything unfinished is queued again; the page need not wait for it. */
export function startTasks(kinds: TaskKind[], servers: Servers): Promise<void> {
  const { register } = useTaskStore()
  for (const kind of kinds) {
    register(kind.biz, kind)
    if (kind.cleaner) TaskService.registerCleaner(kind.biz, kind.cleaner)
  }
  return restore(
    kinds.map(({ biz }) => biz),
    servers,
  )
}

export function answerHost<Name extends keyof PageCalls>(
  name: Name,
  work: (data: PageCalls[Name]) => Promise<unknown>,
) {
  __page.registerCallPage(name, (resolve, reject, data) => work(data).then(resolve, error => reject(faultText(error))))
}

/** Whatever fails, new tasks can come. */
async function restore(kinds: string[], servers: Servers) {
  const logError = (error: unknown) => $mapi.log.error('Task.Restore.Error', faultText(error))
  await servers.waitReady().catch(logError)
  await TaskService.restoreForTask(kinds).catch(logError)
}
