/** Values that this computer remembers for the pages, across restarts. */
import { isRecord, jsonOf } from '../../contract/data'

const read = (key: string): unknown => jsonOf(localStorage.getItem(key))

/**
 * The getters check only the kind of the stored value: another kind gives the fallback, but fields
 * and items are not compared with `T`.
 */
export const StorageUtil = {
  set: (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value)),
  getObject<T extends object = Record<string, any>>(key: string, fallback = {} as T) {
    const value = read(key)
    return isRecord(value) ? (value as T) : fallback
  },
  getArray<T = any>(key: string, fallback: T[] = []) {
    const value = read(key)
    return Array.isArray(value) ? (value as T[]) : fallback
  },
  // JSON writes NaN and Infinity as null, so they come back as the fallback.
  getNumber(key: string, fallback = 0) {
    const value = read(key)
    return typeof value === 'number' ? value : fallback
  },
  // A stored number 5 gives the fallback, not "5".
  getText(key: string, fallback = '') {
    const value = read(key)
    return typeof value === 'string' ? value : fallback
  },
  remove: (key: string) => localStorage.removeItem(key),
}
