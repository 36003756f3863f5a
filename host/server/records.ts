/**
 * The stored list of model servers. The host is its one writer: whoever adds or removes a server changes that record
 * alone, so that two who do it at the same moment both keep theirs.
 */
import type { ServerRecord } from '../../contract/record'
import { storage } from '../storage'

export async function listRecords(): Promise<ServerRecord[]> {
  return [...((await storage.get('server', 'records', [])) ?? [])]
}

/** Replaces the record of the same name and version where it stands, or adds it at the end. */
export function saveRecord(record: ServerRecord): Promise<void> {
  return change(records => {
    const place = records.findIndex(stored => keyOf(stored) === keyOf(record))
    return place < 0 ? [...records, record] : records.with(place, record)
  })
}

/** Takes the server's key, which is its name and version joined by "|". */
export function removeRecord(key: string): Promise<void> {
  return change(records => records.filter(record => keyOf(record) !== key))
}

const keyOf = (record: ServerRecord) => `${record.name}|${record.version}`

let turn: Promise<void> = Promise.resolve()

function change(edit: (records: ServerRecord[]) => ServerRecord[]): Promise<void> {
  const change = turn.then(async () => storage.set('server', 'records', edit(await listRecords())))
  turn = change.catch(() => {})
  return change
}
