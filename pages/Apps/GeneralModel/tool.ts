import { mdiCubeOutline } from '@mdi/js'
import { h } from 'vue'
import type { GeneralKind } from '../../../app/model/general'
import GeneralPage from '../../../app/model/GeneralPage.vue'
import type { OwnPage } from '../../../app/tool/defineTool'
import { generalModel as runner } from './runner'

const kind: GeneralKind = {
  biz: runner.biz,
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

export const generalModel: OwnPage = {
  name: runner.biz,
  runner,
  icon: mdiCubeOutline,
  color: '#0d9488',
  titleKey: 'general.model.title',
  descriptionKey: 'general.model.appDesc',
  content: () => h(GeneralPage, { kind }),
}
