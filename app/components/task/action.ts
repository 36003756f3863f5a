/** What the buttons of tasks do. They tell the user how it went and never throw. */
import { translate, type TextKey } from '../../lang'
import { Dialog } from '../../lib/dialog'
import { titleToFileName } from '../../lib/file'
import { onlyHubFiles } from '../../lib/hub'
import { sleep } from '../../lib/wait'
import { useTaskStore } from '../../task/store'
import { shownError } from '../../lib/error'
import type { TaskRecord } from '../../task/row'
import { TaskService } from '../../task/service'

export const hasEnded = ({ status }: TaskRecord) => status === 'success' || status === 'fail'
export const hasSucceeded = ({ status }: TaskRecord) => status === 'success'

/** Long enough for the message to be read. */
const pause = () => sleep(500)

async function whileTelling(message: TextKey, work: () => Promise<unknown>) {
  Dialog.loadingOn(translate(message))
  try {
    await work()
  } finally {
    Dialog.loadingOff()
  }
}

async function act(message: TextKey, work: () => Promise<unknown>, done: TextKey, failed: TextKey) {
  try {
    await whileTelling(message, work)
    Dialog.tipSuccess(translate(done))
  } catch (error) {
    void $mapi.log.error('Task.Action.Error', { message, error: String(error) })
    Dialog.tipError(translate(failed))
  }
}

export const cancelTask = ({ biz, id }: TaskRecord) =>
  act(
    'status.cancelling',
    async () => {
      useTaskStore().requestCancel(biz, id)
      await pause()
    },
    'msg.stopRequested',
    'error.cancelTaskFailed',
  )

/** Starts the task again. Of one that fails at once, since its file is gone for instance, it tells the reason. */
async function goOn(id: number, start: () => Promise<unknown>) {
  await start()
  await pause()
  const task = await TaskService.get(id)
  if (task?.status === 'fail') throw task.statusMsg
}

export const continueTask = ({ biz, id }: TaskRecord) =>
  act(
    'status.resuming',
    () => goOn(id, () => useTaskStore().dispatch(biz, id)),
    'common.resumeSuccess',
    'error.resumeFailed',
  )

export const retryTask = (record: TaskRecord) =>
  act(
    'status.retrying',
    () => goOn(record.id, () => TaskService.retry(record)),
    'common.retrySuccess',
    'common.retryFailed',
  )

/** Skips tasks that have not ended. What fails does not keep the others. */
export async function deleteTasks(records: TaskRecord[]) {
  const errors: string[] = []
  await whileTelling('status.deleting', async () => {
    await pause()
    for (const record of records.filter(hasEnded))
      await TaskService.delete(record).catch(error => errors.push(shownError(error)))
  })
  if (errors.length) Dialog.tipError(errors.join('\n'))
}

/** Saves the file that `result` holds under `name` where the user says. */
export async function downloadResult({ title, result }: TaskRecord, name: string) {
  const file: string = result[name]
  const extension = $mapi.file.ext(file)
  const ending = extension && `.${extension}`
  try {
    const chosen = await $mapi.file.openSave({ defaultPath: titleToFileName(title, file) })
    if (!chosen) return
    const isNamed = chosen.toLowerCase().endsWith(ending.toLowerCase())
    // The dialog has asked whether a file of the chosen name may be replaced, but not one with the ending that we add.
    await $mapi.file.copy(file, isNamed ? chosen : chosen + ending, { overwrite: isNamed, beside: !isNamed })
    Dialog.tipSuccess(translate('common.downloadSuccess'))
  } catch (error) {
    Dialog.tipError(error)
  }
}

export async function downloadResults(records: TaskRecord[]) {
  const done = records.filter(hasSucceeded)
  if (!done.length) return Dialog.tipError(translate('empty.noDownloadRecord'))
  const folder = await $mapi.file.openDirectory()
  if (!folder) return
  let errors: string[] = []
  await whileTelling('status.downloading', async () => {
    errors = await copyResults(done, folder, async index => {
      Dialog.loadingUpdate(translate('status.downloadingProgress', { index, total: done.length }))
      await sleep(100)
    })
  })
  if (errors.length) Dialog.tipError([translate('common.downloadFailed'), ...errors].join('\n'))
  else Dialog.tipSuccess(translate('common.downloadSuccess'))
}

/** What the user wants of a result. Those of general models and free commands have names of their own. */
async function filesOf({ result }: TaskRecord): Promise<string[]> {
  const files = [result.url, result.files].flat().filter(Boolean)
  return [...new Set(files.length ? files : await onlyHubFiles(Object.values(result).flat()))]
}

/** Copies the results of each task into the folder, under the task's title. Answers what went wrong. */
export async function copyResults(records: TaskRecord[], folder: string, next?: (index: number) => Promise<unknown>) {
  const errors: string[] = []
  for (const [index, record] of records.entries()) {
    await next?.(index + 1)
    const files = await filesOf(record)
    const fail = (error: unknown) => errors.push(`#${record.id} ${record.title}: ${shownError(error)}`)
    if (!files.length) fail('FileNotFound')
    for (const [place, file] of files.entries()) {
      const title = files.length > 1 ? `${record.title} ${place + 1}` : record.title
      await $mapi.file.copy(file, `${folder}/${titleToFileName(title, file)}`, { beside: true }).catch(fail)
    }
  }
  return errors
}
