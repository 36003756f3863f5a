/** What the maker's site has for the user when the application has started: a guide for those who are new, and updates. */
import { AppConfig } from '../../contract/config'
import { checkAppUpdate } from '../lib/update'
import { sleep, waitUntil } from '../lib/wait'
import { useSettingStore } from '../lib/settingStore'

export async function welcome() {
  const setting = useSettingStore()
  await setting.waitInit()
  if (AppConfig.guideUrl) {
    await waitUntil($mapi.app.setupIsOk, 1000)
    await sleep(2000)
    if (!setting.config.guideWatched) {
      void $mapi.app.windowOpen('guide', {})
      await setting.setConfig('guideWatched', true)
    }
  }
  if (AppConfig.updaterUrl && (await $mapi.updater.getCheckAtLaunch()) === 'yes') await checkAppUpdate()
}
