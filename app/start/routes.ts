/** The pages of the main window, a line each. */
import {
  mdiAccountCircleOutline,
  mdiBroadcast,
  mdiCogOutline,
  mdiHomeVariantOutline,
  mdiServerOutline,
  mdiToolboxOutline,
} from '@mdi/js'
import type { TextKey } from '../lang'
import type { AppPage } from '../layout/appPage'
import { workflowIcon } from '../workflow/icon'

const entry = (icon: string, label: TextKey) => ({ icon, label })

export const pages: AppPage[] = [
  { path: '/', entry: entry(mdiHomeVariantOutline, 'nav.home'), load: () => import('../page/home/Home.vue') },
  {
    path: '/video',
    entry: entry(mdiAccountCircleOutline, 'nav.video'),
    load: () => import('../page/video/Video.vue'),
  },
  {
    path: '/live',
    entry: entry(mdiBroadcast, 'nav.live'),
    load: () => import('../live/Live.vue'),
  },
  {
    path: '/tool',
    entry: entry(mdiToolboxOutline, 'nav.tool'),
    load: () => import('../tool/Tool.vue'),
  },
  {
    path: '/workflow',
    entry: entry(workflowIcon, 'nav.workflow'),
    load: () => import('../workflow/Workflow.vue'),
  },
  { path: '/workflow/edit/:id', load: () => import('../workflow/Edit.vue') },
  { path: '/server', entry: entry(mdiServerOutline, 'nav.server'), load: () => import('../server/Server.vue') },
  { path: '/setting', entry: entry(mdiCogOutline, 'common.setting'), load: () => import('../setting/Setting.vue') },
]
