/**
 * The stored list of model servers. The host is its one writer: whoever adds or removes a server changes that record
 * alone and in one step, so that two who do it at the same moment both keep theirs.
 */
import { generateServerKey, type ServerRecord } from '../../contract/record'
import { storage } from '../storage'

export function listRecords(): ServerRecord[] {
  return [...(storage.get('server', 'records', []) ?? [])]
}

/** Replaces the record of the same name and version where it stands, or adds it at one end of the list. */
export function saveRecord(record: ServerRecord, end: 'first' | 'last' = 'last') {
  const records = listRecords()
  const place = records.findIndex(stored => generateServerKey(stored) === generateServerKey(record))
  if (place >= 0) records[place] = record
  else if (end === 'first') records.unshift(record)
  else records.push(record)
  storage.set('server', 'records', records)
}

/** Lays the change over the stored record, and its settings over the stored ones. Answers the record that it gives. */
export function changeRecord(key: string, change: Partial<ServerRecord>): ServerRecord | undefined {
  const stored = listRecords().find(record => generateServerKey(record) === key)
  if (!stored) return
  const changed = { ...stored, ...change, setting: { ...stored.setting, ...change.setting } }
  saveRecord(changed)
  return changed
}

/** Takes the server's key, which is its name and version joined by "|". Answers how many records have left the list. */
export function removeRecord(key: string): number {
  const records = listRecords()
  const left = records.filter(record => generateServerKey(record) !== key)
  storage.set('server', 'records', left)
  return records.length - left.length
}
