import { mdiCubeOutline } from '@mdi/js'
import { h } from 'vue'
import { generalModel as kind } from '../../../app/model/general'
import GeneralPage from '../../../app/model/GeneralPage.vue'
import type { OwnPage } from '../../../app/tool/defineTool'

export const generalModel: OwnPage = {
  name: kind.biz,
  icon: mdiCubeOutline,
  color: '#0d9488',
  titleKey: 'general.model.title',
  descriptionKey: 'general.model.appDesc',
  content: () => h(GeneralPage, { kind }),
}
