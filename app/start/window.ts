/** A stand-alone window. Its name stands in the address, and leads to its page. */
import { defineAsyncComponent, type Component } from 'vue'
import type { WindowName } from '../../contract/window'
import { createPageApp, show } from './createPageApp'
import Page from '../layout/Page.vue'

const pages: Record<WindowName, Component> = {
  about: defineAsyncComponent(() => import('../page/PageAbout.vue')),
  feedback: defineAsyncComponent(() => import('../page/PageFeedback.vue')),
  guide: defineAsyncComponent(() => import('../page/PageGuide.vue')),
  log: defineAsyncComponent(() => import('../page/PageLog.vue')),
  monitor: defineAsyncComponent(() => import('../live/PageMonitor.vue')),
  payment: defineAsyncComponent(() => import('../user/PagePayment.vue')),
  setup: defineAsyncComponent(() => import('../page/PageSetup.vue')),
  user: defineAsyncComponent(() => import('../user/PageUser.vue')),
}

const name = location.search.slice(1) as WindowName
void show(createPageApp(Page, { name, page: pages[name] }))
