import { mdiSitemapOutline } from '@mdi/js'
import { h } from 'vue'
import { paramWithWorkflow } from '../../../app/model/form'
import type { GeneralKind } from '../../../app/model/general'
import GeneralPage from '../../../app/model/GeneralPage.vue'
import type { OwnPage } from '../../../app/tool/defineTool'
import { generalComfyUI as runner } from './runner'

const kind: GeneralKind = {
  biz: runner.biz,
  title: 'general.comfyui.title',
  description: 'general.comfyui.desc',
  form: {
    name: 'GeneralComfyUIForm',
    functionName: 'comfyui',
    icon: mdiSitemapOutline,
    title: 'general.comfyui.config',
    model: 'general.comfyui.title',
    choices: {
      label: 'general.selectWorkflow',
      of: ({ workflows }) => workflows.filter(({ biz }) => biz === 'general'),
    },
    missing: { server: 'general.selectModel', choice: 'general.selectWorkflowTip' },
  },
  config: state => ({ param: paramWithWorkflow(state) }),
  filter: 'general.filterComfyUI',
  empty: 'general.noTaskComfyui',
}

export const generalComfyUI: OwnPage = {
  name: runner.biz,
  runner,
  icon: mdiSitemapOutline,
  color: '#0891b2',
  titleKey: 'general.comfyui.title',
  descriptionKey: 'general.comfyui.appDesc',
  content: () => h(GeneralPage, { kind }),
}
