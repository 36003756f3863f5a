/**
 * The pages of the main window, a line each. A page that stands here is in the navigation, and Home has the cards and
 * figures of its areas.
 */
import {
  mdiAccountCircleOutline,
  mdiBroadcast,
  mdiCogOutline,
  mdiHomeVariantOutline,
  mdiServerOutline,
  mdiToolboxOutline,
} from '@mdi/js'
import type { Component } from 'vue'
import type { TextKey } from '../lang'
import type { AreaName } from '../page/home/areas'
import { workflowIcon } from '../workflow/icon'

export interface AppPage {
  path: string
  /** Its entry in the navigation. A page without one lights the entry whose path its own begins with. */
  entry?: { icon: string; label: TextKey }
  areas?: AreaName[]
  load: () => Promise<{ default: Component }>
}

const entry = (icon: string, label: TextKey) => ({ icon, label })

export const pages: AppPage[] = [
  { path: '/', entry: entry(mdiHomeVariantOutline, 'nav.home'), load: () => import('../page/home/Home.vue') },
  {
    path: '/video',
    entry: entry(mdiAccountCircleOutline, 'nav.video'),
    areas: ['soundGenerate', 'videoGen'],
    load: () => import('../page/video/Video.vue'),
  },
  {
    path: '/live',
    entry: entry(mdiBroadcast, 'nav.live'),
    areas: ['live'],
    load: () => import('../live/Live.vue'),
  },
  {
    path: '/tool',
    entry: entry(mdiToolboxOutline, 'nav.tool'),
    areas: ['tool'],
    load: () => import('../tool/Tool.vue'),
  },
  {
    path: '/workflow',
    entry: entry(workflowIcon, 'nav.workflow'),
    areas: ['workflow'],
    load: () => import('../workflow/Workflow.vue'),
  },
  { path: '/workflow/edit/:id', load: () => import('../workflow/Edit.vue') },
  { path: '/server', entry: entry(mdiServerOutline, 'nav.server'), load: () => import('../server/Server.vue') },
  { path: '/setting', entry: entry(mdiCogOutline, 'common.setting'), load: () => import('../setting/Setting.vue') },
]

export const hasPage = (path: string) => pages.some(page => page.path === path)

/** The page whose entry in the navigation a path belongs to. */
export const entryOf = (path: string) =>
  pages.find(page => page.entry && (path === page.path || path.startsWith(`${page.path}/`))) ??
  (path === '/home' ? pages[0] : undefined)
