/** Tasks as pages handle them: submit, list, change, delete. */
import { isWebAddress } from '../lib/file'
import { removeUnusedFiles } from '../lib/hub'
import { createdBetween } from '../lib/table'
import { useTaskStore } from './store'
import { changeRow, taskTable, TaskType, updateRow, type TaskRecord, type TaskStatus, type TaskUpdates } from './row'

export type NewTask = TaskUpdates & { biz: string }

/** The files that a task of this kind has made, also outside the hub. */
export type TaskCleaner = (record: TaskRecord) => Promise<{ files: string[] }>

/** What the tasks of a list have in common. */
export type TaskFilter = { type?: TaskType; status?: TaskStatus; serverName?: string }

/** A model server that tasks have used; it may be gone by now. */
export type TaskServer = { serverName: string; serverTitle: string }

/** Whether the one model call that the task consists of was successful. */
export const hasAnswer = ({ jobResult }: Pick<TaskRecord, 'jobResult'>) => jobResult.data?.type === 'success'

const isUntouched = async (path: string, since: number) =>
  (await $mapi.file.exists(path)) && (await $mapi.file.stat(path)).lastModified <= since

const usersTasks: TaskFilter = { type: TaskType.User }

const cleaners = new Map<string, TaskCleaner>()
let complete = async (_task: TaskRecord): Promise<void> => {}

const submitted =
  'biz type title status statusMsg startTime endTime serverName serverTitle serverVersion param modelConfig'.split(' ')

export const TaskService = {
  registerCleaner: (biz: string, cleaner: TaskCleaner) => void cleaners.set(biz, cleaner),
  /** `work` fills up a task of an outside program. If it fails, `jobResult.isIncomplete` has a retry call it again. */
  registerCompletion: (work: typeof complete) => void (complete = work),
  get: taskTable.get,

  /** Newest first. */
  list: (biz: string, type: TaskType = TaskType.User) =>
    taskTable.select('biz = ? AND type = ? ORDER BY id DESC', [biz, type]),

  /** A page of the tasks that a list shows, newest first, and how many there are of them; pages count from 1. */
  listPage(biz: string, page: number, size: number, filter: TaskFilter = usersTasks) {
    const fields = Object.entries({ biz, ...filter })
    const where = fields.map(([column]) => `${column} = ?`).join(' AND ')
    const values = fields.map(([, value]) => value)
    return taskTable.page(where, values, page, size)
  },

  /** Those of the user's tasks, the latest first. */
  listServers: (biz: string): Promise<TaskServer[]> =>
    $mapi.db.select(
      `SELECT serverName, serverTitle FROM ${taskTable.name}
       WHERE biz = ? AND type = ? AND serverName != '' GROUP BY serverName ORDER BY MAX(id) DESC`,
      [biz, TaskType.User],
    ) as Promise<any>,

  /** Newest first, of users and of the system. */
  async listByStatus(biz: string | string[], statuses: TaskStatus[] | null) {
    if (!statuses?.length) return []
    const kinds = [biz].flat()
    const marks = (list: string[]) => list.map(() => '?').join(', ')
    const where = `biz IN (${marks(kinds)}) AND status IN (${marks(statuses)})`
    return taskTable.select(`${where} ORDER BY id DESC`, [...kinds, ...statuses])
  },

  /** What outside programs have submitted and nobody has filled up: only such rows have no `endTime`, and a `jobResult`. */
  listIncomplete: () => taskTable.select(`status = 'queue' AND jobResult = '{}' AND endTime IS NULL`, []),

  /** Times in seconds; 0 leaves that end open. */
  count(biz: string | null, startTime = 0, endTime = 0, type: TaskType = TaskType.User) {
    const conditions: [string, string | number][] = [
      ...(biz ? [['biz = ?', biz] as [string, string]] : []),
      ...createdBetween(startTime, endTime),
      ['type = ?', type],
    ]
    return taskTable.count(
      conditions.map(([sql]) => sql).join(' AND '),
      conditions.map(([, value]) => value),
    )
  },

  /**
   * Answers the id of the new task, which is then on its way. Whoever must not submit it again after a crash writes the
   * id down in `note`: the task starts only after that.
   */
  async submit(task: NewTask, note?: (id: number) => Promise<unknown>): Promise<number> {
    const status = note ? 'pause' : 'queue'
    const id = await taskTable.insert(submitted, {
      ...task,
      type: task.type ?? TaskType.User,
      status,
      startTime: Date.now(),
    })
    await note?.(id)
    if (note) await updateRow(id, { status: 'queue' })
    await useTaskStore().dispatch(task.biz, id)
    return id
  },

  /** Starts a task whose id was written down just before the application ended. */
  async startNoted(id: number | string) {
    const task = await taskTable.get(id)
    if (task?.status !== 'pause' || task.jobResult.step) return
    await updateRow(id, { status: 'queue' })
    await useTaskStore().dispatch(task.biz, id)
  },

  /** For pages. A runner uses the `update` that it is handed, which writes nothing once its run is over. */
  update: updateRow,
  change: changeRow,

  /**
   * Begins a new time for a failed task, which goes on at the step that it had reached, or starts anew. What a model has
   * made for it and could not be saved is not made again, unless the model has written another file over it since.
   */
  async retry(record: TaskRecord) {
    const { biz, id, jobResult, modelConfig, endTime } = record
    if (jobResult.isIncomplete) await complete(record)
    const again = { status: 'queue', statusMsg: '', startTime: Date.now(), endTime: 0 } as const
    const files = [jobResult.data?.data?.url].flat().filter(Boolean).map(String)
    // Only files that the package defines are fetched from there.
    const isOnWeb = (file: string) => modelConfig.resultDef && isWebAddress(file)
    const areUntouched = await Promise.all(files.map(file => isOnWeb(file) || isUntouched(file, endTime ?? 0)))
    const isMade = hasAnswer({ jobResult }) && areUntouched.every(Boolean)
    if (jobResult.step || isMade) await updateRow(id, again)
    else await updateRow(id, { ...again, jobResult: {}, result: {} }, { mergeResult: false })
    useTaskStore().forgetCancel(biz, id)
    await useTaskStore().dispatch(biz, id)
  },

  /**
   * Puts what an earlier run of the application has left unfinished back into the queue, in its old order: tasks of
   * several kinds may wait for the same model server. What an outside program submits at this moment comes by itself.
   */
  async restoreForTask(kinds: string | string[]) {
    const unfinished = await TaskService.listByStatus(kinds, ['running', 'wait', 'queue'])
    const coming = new Set((await TaskService.listIncomplete()).map(({ id }) => id))
    for (const { biz, id, status, startTime } of unfinished.reverse()) {
      const waits = !coming.has(id) && (await useTaskStore().resume(biz, id, startTime ?? 0))
      if (waits && status === 'running') await updateRow(id, { status: 'queue' })
    }
  },

  /** What the task was made with and has made goes with its row, as far as nothing else names it. */
  async delete(record: TaskRecord) {
    const made = await cleaners.get(record.biz)?.(record)
    await taskTable.remove(record.id)
    await removeUnusedFiles(made?.files ?? [])
  },
}
