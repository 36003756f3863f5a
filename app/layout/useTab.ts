/** The tab of a page with a side list: the address names it (`?tab=`), else the one that the user saw last. */
import { computed, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { StorageUtil } from '../lib/pageStorage'

const storageKey = 'nav-tab-memory'

const memory = () => StorageUtil.getObject<Record<string, string>>(storageKey)

export const rememberedTab = (path: string) => memory()[path] ?? ''

export function remember(path: string, tab: string) {
  if (path && tab && rememberedTab(path) !== tab) StorageUtil.set(storageKey, { ...memory(), [path]: tab })
}

export function useTab(tabs: string[], first = tabs[0]) {
  const route = useRoute()
  const router = useRouter()
  const { path } = route

  const choose = () => {
    const name = String(route.query.tab || rememberedTab(path))
    return tabs.includes(name) ? name : first
  }
  const tab = ref(choose())
  watch(
    () => route.query.tab,
    // On the way to another page the address is no longer ours.
    () => route.path === path && (tab.value = choose()),
  )
  watch(tab, name => remember(path, name), { immediate: true })

  return computed({ get: () => tab.value, set: name => void router.replace({ path, query: { tab: name } }) })
}
