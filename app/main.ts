/** The main window. */
import App from './App.vue'
import { createPageApp } from './createPageApp'
import { router } from './router'

createPageApp(App).use(router).mount('#app')
