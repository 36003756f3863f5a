/** The main window: its page, and the queue of tasks that runs as long as the page lives. */
import App from './App.vue'
import { createPageApp, show } from './createPageApp'
import { catchFailures } from './failures'
import { connectTestActions, TestActions } from './lib/testActions'
import { router } from './router'
import { pages } from './routes'
import { fieldControls } from './server/fieldControls'
import { useServerStore } from './server/store'
import { kinds } from './kinds'
import { startTasks } from './task/runtime'
import { TaskService } from './task/service'
import { voiceControls } from './voice/fieldControls'
import { useWorkflowStore } from './workflow/store'

Object.assign(fieldControls, voiceControls)
const app = createPageApp(App).use(router)
useWorkflowStore().init()
void startTasks(kinds, useServerStore()).then(useWorkflowStore().restore)
await show(app, router.isReady().catch(reportError))

// The first click on an entry of the navigation finds its page there.
requestIdleCallback(() => pages.forEach(({ load }) => void load()))

catchFailures()
connectTestActions(router.push, TaskService.get)
Object.assign(globalThis, {
  __test: TestActions,
  __debug: {
    reloadServerStore: () => useServerStore().reloadRecords(),
    getServerRecords: () =>
      useServerStore().records.map(({ name, version, functions }) => ({ name, version, functions })),
  },
})
