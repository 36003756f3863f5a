/** For host code that asks the same again and again: values kept in memory for a time, by group and key. */
import { TimeUtil } from './text'

const groups = new Map<string, Map<string, { value: any; expire: number }>>()

export const MemoryCache = {
  get(group: string, key: string): any {
    const entry = groups.get(group)?.get(key)
    if (entry && entry.expire > TimeUtil.timestamp()) return entry.value
    purge()
    return null
  },

  /** The lifetime is in seconds. */
  set(group: string, key: string, value: unknown, lifetime = 86400) {
    if (!groups.has(group)) groups.set(group, new Map())
    groups.get(group)!.set(key, { value, expire: TimeUtil.timestamp() + lifetime })
    purge()
  },

  forget(group: string, key: string) {
    groups.get(group)?.delete(key)
  },
}

function purge() {
  const now = TimeUtil.timestamp()
  for (const group of groups.values()) for (const [key, { expire }] of group) if (expire < now) group.delete(key)
}
