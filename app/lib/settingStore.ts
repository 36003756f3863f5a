/** The host's settings as live values of this page, and the page's light or dark theme. */
import { defineStore } from 'pinia'
import { computed, ref, type Ref } from 'vue'
import { AppConfig } from '../../contract/config'
import type { Settings } from '../../contract/setting'

/**
 * The host keeps the settings; this store holds copies, filled once by `init` and renewed by
 * broadcasts. The setters change the copy first, so the page shows the new value without waiting
 * for the host.
 */
export const useSettingStore = defineStore('setting', () => {
  const version = ref(AppConfig.version)
  const basic = ref<Record<string, any>>({ userEnable: false })
  const isDarkMode = ref(false)
  const buildInfo = ref({ buildId: '' })
  const config = ref<Partial<Settings>>({ guideWatched: false, darkMode: '' })
  const configEnv = ref<Record<string, any>>({})

  async function init() {
    // Asked for together and assigned only when all three are there, because the theme depends on
    // both the mode and the setting.
    const answers = [$mapi.app.isDarkMode(), $mapi.config.all(), $mapi.config.allEnv()] as const
    ;[isDarkMode.value, config.value, configEnv.value] = await Promise.all(answers)
    setupDarkMode()
    // Not waited for, so `buildInfo` may still be empty when `waitInit` resolves.
    void $mapi.app.getBuildInfo().then(info => (buildInfo.value = info))
  }

  // An unset or empty `darkMode` counts as `auto`; a value other than `auto` and `dark` gives
  // light.
  function shouldDarkMode(): boolean {
    const mode = config.value.darkMode || 'auto'
    return mode === 'auto' ? isDarkMode.value : mode === 'dark'
  }

  // Nothing watches the values it reads, so it has to be called after each change of them. Calling
  // it twice does no harm.
  function setupDarkMode() {
    const dark = shouldDarkMode()
    const { documentElement: root, body } = document
    // The UI kit looks for the class, our own styles for the attribute.
    root.classList.toggle('dark', dark)
    for (const element of [root, body]) {
      if (dark) element.dataset.theme = 'dark'
      else delete element.dataset.theme
    }
  }

  async function onConfigChangeBroadcast() {
    config.value = await $mapi.config.all()
    setupDarkMode()
  }

  async function onConfigEnvChangeBroadcast() {
    configEnv.value = await $mapi.config.allEnv()
  }

  // Under a fixed `darkMode` the new value is kept, but the page looks the same.
  function onDarkModeChangeBroadcast(data: { isDarkMode: boolean }) {
    isDarkMode.value = data.isDarkMode
    setupDarkMode()
  }

  async function setConfig<Name extends keyof Settings>(key: Name, value: Settings[Name]) {
    config.value[key] = value
    await $mapi.config.set(key, value)
    if (key === 'darkMode') setTimeout(setupDarkMode, 100)
  }

  async function setConfigEnv(key: string, value: unknown) {
    configEnv.value[key] = value
    await $mapi.config.setEnv(key, value)
  }

  /** A live value; the fallback holds while the key is absent. */
  const liveValue =
    <Values extends object>(map: Ref<Partial<Values>>) =>
    <Name extends keyof Values>(key: Name, fallback: Values[Name]) =>
      computed(() => (key in map.value ? map.value[key]! : fallback))

  // Registered before `init` starts, so a change that comes while its answers are under way is
  // heard, too.
  __page.onBroadcast('ConfigChange', onConfigChangeBroadcast)
  __page.onBroadcast('ConfigEnvChange', onConfigEnvChangeBroadcast)
  __page.onBroadcast('DarkModeChange', onDarkModeChangeBroadcast)
  // Resolves even when reading the settings fails; whoever waits then goes on with the starting
  // values.
  const loaded = init().catch(error => console.error('Setting.Init.Error', error))

  return {
    version,
    basic,
    isDarkMode,
    buildInfo,
    config,
    configEnv,
    waitInit: () => loaded,
    shouldDarkMode,
    setupDarkMode,
    /** Lays the account's basic settings over the application's. */
    initBasic: (more: Record<string, any>) => void Object.assign(basic.value, more),
    setConfig,
    setConfigEnv,
    onConfigChange: setConfig,
    configGet: liveValue<Settings>(config),
    configEnvGet: liveValue<Record<string, any>>(configEnv),
  }
})
