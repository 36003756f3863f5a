/** Plain values: merged, read by a path, and changed text by text. */
import { isRecord } from '../../contract/data'
import { mergeDeep } from '../lib/object'

/** Names come from users, models and files: without a prototype "__proto__" is a name like any other. */
const emptyObject = (): Record<string, any> => Object.create(null)

/** Lays the source over the target at every depth. Lists are replaced whole. */
const deepMergeInto = (target: Record<string, any>, source: Record<string, any>): Record<string, any> =>
  Object.assign(target, mergeDeep(target, source))

export const mergeAll = (sources: Record<string, any>[]) => sources.reduce(deepMergeInto, emptyObject())

/** "a.b" sets b within a. Any other key is set as it stands. */
export function setDottedOneLevel(target: Record<string, any>, entries: Record<string, any>) {
  for (const [key, value] of Object.entries(entries)) {
    const [first, second, ...more] = key.split('.')
    if (second === undefined || more.length) target[key] = value
    else target[first] = Object.assign(emptyObject(), isRecord(target[first]) && target[first], { [second]: value })
  }
}

/** Follows "items.0.name"; "length" is that of a list. */
export function getByPath(value: any, path: string): any {
  for (const step of path.split('.')) {
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, step)) return undefined
    value = value[step]
  }
  return value
}

/** A copy in which every text is what `change` makes of it. */
export function mapTexts(value: any, change: (text: string) => any): any {
  if (typeof value === 'string') return change(value)
  if (Array.isArray(value)) return value.map(item => mapTexts(item, change))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, mapTexts(item, change)]))
}
