import { mdiSitemapOutline } from '@mdi/js'
import { h } from 'vue'
import { generalComfyUI as kind } from '../../../app/model/general'
import GeneralPage from '../../../app/model/GeneralPage.vue'
import type { OwnPage } from '../../../app/tool/defineTool'

export const generalComfyUI: OwnPage = {
  name: kind.biz,
  icon: mdiSitemapOutline,
  color: '#0891b2',
  titleKey: 'general.comfyui.title',
  descriptionKey: 'general.comfyui.appDesc',
  content: () => h(GeneralPage, { kind }),
}
