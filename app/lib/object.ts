/** Copies and merges of plain data. */
import { isRecord } from '../../contract/data'

export const ObjectUtil = {
  /** A deep copy of what JSON carries. */
  clone: <T>(value: T): T => JSON.parse(JSON.stringify(value)),
}

/** Takes those of the given values that the target has, too. */
export function assignKnown(target: object, given: Record<string, unknown>) {
  for (const name of Object.keys(target)) if (given[name] !== undefined) Object.assign(target, { [name]: given[name] })
}

/** The old value with the new one laid over it, at every depth. Lists are replaced whole. */
export function mergeDeep(old: unknown, change: unknown): unknown {
  if (!isRecord(old) || !isRecord(change)) return change
  const merged = new Map<string, unknown>(Object.entries(old))
  for (const [key, value] of Object.entries(change)) merged.set(key, mergeDeep(merged.get(key), value))
  return Object.fromEntries(merged)
}
