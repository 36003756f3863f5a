/** The main window: first its page, then what works behind it. */
import App from './App.vue'
import { createPageApp, show } from './createPageApp'
import { catchFailures } from './failures'
import { TestActions } from '../lib/testActions'
import { router } from './router'
import { pages } from './routes'

let working: Promise<unknown> | undefined
const work = () => (working ??= import('./work'))
// Home is drawn without it, the other pages need it.
router.beforeEach(async ({ path }) => {
  if (path !== '/') await work()
})

await show(createPageApp(App).use(router), router.isReady().catch(reportError))
catchFailures()
Object.assign(globalThis, { __test: TestActions })
void work()

// The first click on an entry of the navigation finds its page there.
requestIdleCallback(() => pages.forEach(({ load }) => void load()))
