/** The tab of a page with a side list: the address names it (`?tab=`), else the one that the user saw last. */
import { ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { StorageUtil } from '../lib/pageStorage'

const storageKey = 'nav-tab-memory'

const memory = () => StorageUtil.getObject<Record<string, string>>(storageKey)

const rememberedTab = (path: string) => memory()[path] ?? ''

export function remember(path: string, tab: string) {
  if (path && tab && rememberedTab(path) !== tab) StorageUtil.set(storageKey, { ...memory(), [path]: tab })
}

/** The user's choice leaves the address as it is. A page that remembers nothing begins with its first one. */
export function useTab(tabs: string[], { first, remembers }: { first: string; remembers: boolean }) {
  const route = useRoute()
  const { path } = route

  const choose = () => {
    const name = String(route.query.tab || (remembers ? rememberedTab(path) : ''))
    return tabs.includes(name) ? name : first
  }
  const tab = ref(choose())
  watch(
    () => route.query,
    // On the way to another page the address is no longer ours.
    () => route.path === path && (tab.value = choose()),
  )
  if (remembers) watch(tab, name => remember(path, name), { immediate: true })
  return tab
}

/** For buttons that lead to a tab: also when the address names it already, and the user has chosen another one since. */
export function useTabLink() {
  const router = useRouter()
  return (address: string) => void router.push({ ...router.resolve(address), force: true })
}
