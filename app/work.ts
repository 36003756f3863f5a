/** What works behind the main window's page as long as it lives: the queue of tasks, model servers, workflows. */
import { connectTestActions } from './lib/testActions'
import { kinds } from './kinds'
import { answerOutsidePrograms } from './outside'
import { useModelStore } from './provider/store'
import { router } from './router'
import { fieldControls } from './server/fieldControls'
import { useServerStore } from './server/store'
import { startTasks } from './task/runtime'
import { TaskService } from './task/service'
import { voiceControls } from './voice/fieldControls'
import { useWorkflowStore } from './workflow/store'

// Fills the existing object instead of replacing it, so whoever has imported `fieldControls` sees
// the voice controls too.
Object.assign(fieldControls, voiceControls)
useWorkflowStore().init()
// `restore` runs only once `startTasks` has resolved. Nothing waits for it here, so the lines
// below run at once.
void startTasks(kinds, useServerStore()).then(useWorkflowStore().restore)
answerOutsidePrograms()

// Both functions are handed over without their objects, so they must work without `this`.
connectTestActions(router.push, TaskService.get)
Object.assign(globalThis, {
  __debug: {
    // The stores are looked up at each call, not when this object is built.
    reloadServerStore: () => useServerStore().reloadRecords(),
    reloadModelStore: () => useModelStore().init(),
    getServerRecords: () =>
      useServerStore().records.map(({ name, version, functions }) => ({ name, version, functions })),
  },
})
