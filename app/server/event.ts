/** What a model server reports: the progress of its calls, its end, a wish to sign in. */
import { AppConfig } from '../../contract/config'
import { Fault } from '../../contract/fault'
import type { ServerEvent } from '../../contract/record'
import { translate } from '../lang'
import { DataStorageService } from '../lib/dataStorage'
import { Dialog } from '../lib/dialog'
import { taskOfCall } from '../task/callId'
import { fireChange } from '../task/change'
import type { TaskUpdates } from '../task/row'
import { TaskService } from '../task/service'
import { EnumServerStatus, type ServerStatus } from './record'
import { useTaskStore } from '../task/store'

/** After a reason was told, the window that it leads to opens; in milliseconds. */
const readingTime = 2000

/** Opens a page channel for one server's events and answers its name. `onEnd` hears that the server has ended. */
export function createServerEventChannel(onEnd: (status: ServerStatus) => void): string {
  return __page.createChannel(({ type, data }: ServerEvent) => {
    switch (type) {
      case 'success':
        return onEnd(EnumServerStatus.STOPPED)
      case 'error':
        return onEnd(EnumServerStatus.ERROR)
      case 'starting':
      case 'stopping':
      case 'stopped':
      case 'taskStatus':
        return
      case 'taskRunning':
        return void updateTask(data.id, { status: 'running', startTime: Date.now() })
      case 'taskResult':
        return void updateTask(data.id, { result: data.result })
      case 'liveTalk':
        return void DataStorageService.add('LiveTalk', { title: data.title, content: { content: data.content } })
      case 'action':
        if (data.type !== 'LoginRequired') return
        Dialog.tipError(data.msg || translate('common.loginRequired'))
        if (AppConfig.website) setTimeout(() => $mapi.user.open(), readingTime)
        return
      default:
        console.log('eventChannel.unknown', type, data)
    }
  })
}

async function updateTask(id: string, updates: TaskUpdates) {
  const task = taskOfCall(id)
  if (!task) throw new Fault('InvalidTaskId')
  const { biz, bizId } = task
  const update = useTaskStore().get(biz)?.update
  if (update) await update(Number(bizId), updates)
  // An event that comes late must not bring a finished task back.
  else if (!(await TaskService.update(bizId, updates, { unlessEnded: true })).biz) return
  fireChange({ biz, bizId }, 'running')
}
