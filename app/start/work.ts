/** What works behind the main window's page as long as it lives: the queue of tasks, model servers, workflows, a live. */
import { translate, translateStored } from '../lang'
import { Dialog } from '../lib/dialog'
import { connectTestActions } from '../lib/testActions'
import { kinds } from './kinds'
import { useLiveStore } from '../live/store'
import { answerOutsidePrograms, completeLeftTasks } from '../outside/outside'
import { useModelStore } from '../provider/store'
import { router } from './router'
import { fieldControls } from '../server/fieldControls'
import { useServerStore } from '../server/store'
import { startTasks } from '../task/runtime'
import { TaskService } from '../task/service'
import { voiceControls } from '../voice/fieldControls'
import { welcome } from './welcome'
import { useWorkflowStore } from '../workflow/store'

Object.assign(fieldControls, voiceControls)
useWorkflowStore().init()
const { waitReady } = useServerStore()
const restored = startTasks(kinds, { waitReady: () => waitReady().then(completeLeftTasks) })
void restored.then(useWorkflowStore().restoreForTask).then(reasons => {
  if (reasons.length) void Dialog.alertError(reasons.map(translateStored).join('; '), translate('工作流执行失败'))
})
answerOutsidePrograms(restored)
void welcome()
// It is followed, and the room's events are kept, whatever page is shown.
useLiveStore()

connectTestActions(router.push, TaskService.get)
Object.assign(globalThis, {
  __debug: {
    reloadServerStore: () => useServerStore().reloadRecords(),
    reloadModelStore: () => useModelStore().init(),
    getServerRecords: () =>
      useServerStore().records.map(({ name, version, functions }) => ({ name, version, functions })),
  },
})
