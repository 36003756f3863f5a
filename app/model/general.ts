/** The two kinds of task for functions that no page is made for: of any model, and of ComfyUI. */
import { mdiCubeOutline, mdiSitemapOutline } from '@mdi/js'
import type { TextKey } from '../lang'
import { paramWithWorkflow, type ModelFormDefinition, type ModelFormState } from './form'

export interface GeneralKind {
  biz: string
  title: TextKey
  description: TextKey
  form: ModelFormDefinition
  /** What the task keeps beside its server. */
  config: (state: ModelFormState) => object
  /** Placeholder of the choice between the servers of the tasks. */
  filter: TextKey
  empty: TextKey
}

export const generalModel: GeneralKind = {
  biz: 'GeneralModel',
  title: 'general.model.title',
  description: 'general.model.desc',
  form: {
    name: 'GeneralModelForm',
    functionName: 'general',
    icon: mdiCubeOutline,
    title: 'general.config',
    model: 'general.model.title',
    choices: {
      label: 'general.selectFunction',
      of: ({ general }) => general.map(({ name, ...more }) => ({ key: name, ...more })),
    },
    missing: { server: 'general.selectModel', choice: 'general.selectFunc' },
  },
  config: ({ choice, param }) => ({ funcName: choice!.key, param, resultDef: choice!.result }),
  filter: 'general.filterModel',
  empty: 'general.noTask',
}

export const generalComfyUI: GeneralKind = {
  biz: 'GeneralComfyUI',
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
