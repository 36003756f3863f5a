/** Makes the Vue application of a window, with what all of our templates may use. */
import { createPinia } from 'pinia'
import { createApp, type App, type Component } from 'vue'
import { translate, waitLocaleReady } from '../lang'
import { Dialog } from '../lib/dialog'
import './look.css'
import { useSettingStore } from '../lib/settingStore'

const globals = { $mapi, $dialog: Dialog, $t: translate }

declare module 'vue' {
  interface ComponentCustomProperties {
    $mapi: typeof $mapi
    $dialog: typeof Dialog
    $t: typeof translate
  }
}

export function createPageApp(root: Component, props?: Record<string, unknown>) {
  const app = createApp(root, props)
  app.use(createPinia())
  Object.assign(app.config.globalProperties, globals)
  // Vue would only print what fails in a component; this way the window hears of it like of any other failure.
  app.config.errorHandler = error => reportError(error)
  return app
}

/**
 * Draws the page when its language and theme are known and `content` is there, so that nothing changes before the
 * user's eyes. Its window appears after that.
 */
export function show(app: App, content?: Promise<unknown>): Promise<void> {
  const known = Promise.all([waitLocaleReady(), useSettingStore().waitInit(), content])
  const pageDrawn = known.then(async () => {
    app.mount('#app')
    // The layout asks for the fonts. Without them the texts would come later than the rest.
    void document.body.offsetHeight
    await document.fonts.ready
  })
  Object.assign(globalThis, { pageDrawn })
  return pageDrawn
}
