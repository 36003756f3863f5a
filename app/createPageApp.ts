/** Makes the Vue application of a window, with what all of our templates may use. */
import { createPinia } from 'pinia'
import { createApp, type Component } from 'vue'
import { translate } from './lang'
import { Dialog } from './lib/dialog'
import './look.css'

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
  return app
}
