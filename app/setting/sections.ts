/** The sections of the Settings page, from top to bottom. */
import { mdiCogOutline, mdiInformationOutline, mdiTune } from '@mdi/js'
import type { Component } from 'vue'
import type { TextKey } from '../lang'
import SettingAbout from './SettingAbout.vue'
import SettingBasic from './SettingBasic.vue'
import SettingEnv from './SettingEnv.vue'

export interface SettingSection {
  name: string
  title: TextKey
  icon: string
  content: Component
}

export const sections: SettingSection[] = [
  { name: 'basic', title: 'setting.basic', icon: mdiCogOutline, content: SettingBasic },
  { name: 'env', title: 'setting.env', icon: mdiTune, content: SettingEnv },
  { name: 'about', title: 'about.software', icon: mdiInformationOutline, content: SettingAbout },
]
