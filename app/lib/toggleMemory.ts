/** What the user has unfolded, for an hour after its last use, wherever it is shown. */
import { reactive } from 'vue'

const hour = 3_600_000
const flags = reactive(new Map<string, boolean>())
const lastUses = new Map<string, number>()

const keyOf = (biz: string, id: number | string) => `Toggle:${biz}:${id}`

export const ToggleMemory = {
  get(biz: string, id: number | string, otherwise = false): boolean {
    const now = Date.now()
    const key = keyOf(biz, id)
    if (now - (lastUses.get(key) ?? 0) > hour) flags.delete(key)
    lastUses.set(key, now)
    return flags.get(key) ?? otherwise
  },

  toggle(biz: string, id: number | string) {
    const flag = !ToggleMemory.get(biz, id)
    flags.set(keyOf(biz, id), flag)
    return flag
  },
}
