/** The sections of the Settings page, from top to bottom. */
import {
  mdiCloudOutline,
  mdiCogOutline,
  mdiConsole,
  mdiDatabaseCogOutline,
  mdiInformationOutline,
  mdiTune,
} from '@mdi/js'
import type { Component } from 'vue'
import type { TextKey } from '../lang'
import SettingAbout from './SettingAbout.vue'
import SettingApi from './SettingApi.vue'
import SettingBasic from './SettingBasic.vue'
import SettingCli from './SettingCli.vue'
import SettingData from './SettingData.vue'
import SettingEnv from './SettingEnv.vue'

interface SettingSection {
  name: string
  /**
   * The key of a text, not the text itself, so the wording follows the language.
   */
  title: TextKey
  icon: string
  /**
   * The component itself, not its name. All are imported above, so they load together with this
   * list.
   */
  content: Component
}

/**
 * Moving an entry moves its section. A new one needs its component imported and a title that
 * `TextKey` knows.
 */
export const sections: SettingSection[] = [
  { name: 'basic', title: 'setting.basic', icon: mdiCogOutline, content: SettingBasic },
  { name: 'data', title: 'setting.dataConfig', icon: mdiDatabaseCogOutline, content: SettingData },
  { name: 'env', title: 'setting.env', icon: mdiTune, content: SettingEnv },
  { name: 'cli', title: 'setting.cli', icon: mdiConsole, content: SettingCli },
  { name: 'api', title: 'setting.api', icon: mdiCloudOutline, content: SettingApi },
  { name: 'about', title: 'about.software', icon: mdiInformationOutline, content: SettingAbout },
]
