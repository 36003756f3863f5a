/** The cloud account as this page knows it. */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { AppConfig } from '../../contract/config'
import type { UserRecord } from '../../contract/record'
import { useSettingStore } from '../lib/settingStore'

type User = { [Field in keyof UserRecord['user']]: UserRecord['user'][Field] | null }

export const useUserStore = defineStore('user', () => {
  const setting = useSettingStore()
  const isInit = ref(false)
  /** Null or empty while nobody is signed in. */
  const apiToken = ref<string | null>(null)
  const user = ref<User>({ id: null, name: null, avatar: null, deviceCode: null })
  const data = ref<Record<string, any>>({})
  const basic = ref<Record<string, any>>({})

  // Settles with the first load that succeeds; calling known again later changes nothing. While
  // loads fail it stays pending, and webUrl waits with it.
  let known: () => void
  const loaded = new Promise<void>(resolve => (known = resolve))

  async function load() {
    const record = await $mapi.user.get()
    apiToken.value = record.apiToken
    // Copied into the same object, so a field that the record leaves out keeps its earlier value.
    Object.assign(user.value, record.user)
    data.value = record.data
    basic.value = record.basic
    setting.initBasic(basic.value)
    isInit.value = true
    // Comes last, so that whoever waited finds the token and the settings already filled in.
    known()
  }

  const loadNow = () => void load().catch(error => console.error('User.Load.Error', error))

  /** Address of the account's page in the cloud. */
  async function webUrl() {
    await loaded
    // Parts that do not apply are falsy and get filtered out: token "abc" in dark mode gives
    // "api_token=abc&is_dark=1".
    const query = [apiToken.value && `api_token=${apiToken.value}`, setting.shouldDarkMode() && 'is_dark=1']
    return `${AppConfig.apiBaseUrl}/app_manager/user_web?${query.filter(Boolean).join('&')}`
  }

  // Listens before the first load, so a change during it starts another.
  __page.onBroadcast('UserChange', loadNow)
  loadNow()

  return { isInit, apiToken, user, data, basic, load, waitInit: () => loaded, webUrl }
})
