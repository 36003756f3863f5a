/** Tasks that are one call of a model server. The server's whole answer stays in the row as `jobResult`. */
import { Fault } from '../../contract/fault'
import { useServerStore } from '../server/store'
import type { TaskRecord } from '../task/row'
import { taskCancelled } from '../task/run'
import type { TaskKind } from '../task/runtime'
import { hasAnswer, TaskService } from '../task/service'
import { answerData } from './call'
import { neededServer } from './server'

interface ModelTask extends Pick<TaskKind, 'outside'> {
  biz: string
  /** The function and its inputs; the id begins with the kind's name if no other is given. */
  input(task: TaskRecord): Promise<{ functionName: string; idName?: string; param: object; [more: string]: any }>
  /** The text of a failure that the server gives no reason for. */
  failure: () => string
  /** What the row keeps of the server's data. */
  result(data: any, task: TaskRecord): Promise<any>
}

export function defineModelTask({ input, failure, result, ...kind }: ModelTask): TaskKind {
  const { biz } = kind
  /** Give up the results that are being kept: the web may take minutes to send one. */
  const cancels = new Map<number, (reason: Fault) => void>()
  return {
    ...kind,
    needs: bizId => neededServer(bizId),
    async runFunc(bizId, _param, run) {
      // The application may have ended before the answer was taken in. Nothing is made twice for that.
      const task = await TaskService.get(bizId)
      if (task && hasAnswer(task)) return 'success'
      const servers = useServerStore()
      const { record, serverInfo } = await servers.prepareForTask(bizId)
      if (!serverInfo) throw new Fault('server not found')
      await run.update({ status: 'running' })
      const { functionName, idName = biz, param, ...inputs } = await input(record)
      const id = servers.generateTaskId(idName, bizId)
      const answer = await servers.call(serverInfo, functionName, { id, result: record.result, param, ...inputs })
      if (!answerData(answer, failure())) return 'retry'
      await run.update({ jobResult: answer }, { mergeResult: false })
      return 'success'
    },
    async successFunc(bizId) {
      const task = await TaskService.get(bizId)
      if (!task) throw new Fault('record not found')
      const cancelled = new Promise<never>((_, giveUp) => cancels.set(bizId, giveUp))
      const keeping = result(task.jobResult.data?.data, task)
      const kept = await Promise.race([keeping, cancelled]).finally(() => cancels.delete(bizId))
      await TaskService.update(bizId, { status: 'success', endTime: Date.now(), result: kept })
    },
    requestCancelFunc: bizId => cancels.get(bizId)?.(taskCancelled()),
    async failFunc(bizId, statusMsg) {
      await TaskService.update(bizId, { status: 'fail', statusMsg, endTime: Date.now() })
    },
  }
}

export const keepUrl = async (data: any) => ({ url: await $mapi.file.hubSave(data?.url) })
