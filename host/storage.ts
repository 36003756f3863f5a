/** Named JSON documents in the `storage` folder: task queue, model servers, providers, live room. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Fault } from '../contract/fault'
import type { StorageRequests } from '../contract/request'
import { answer } from './channels'
import { openDocument } from './document'
import { appEnv } from './env'

const documents = new Map<string, ReturnType<typeof openDocument>>()

function open(name: string) {
  // The name comes from pages: it must not lead out of the folder.
  if (!/^[^/\\\0]+$/.test(name)) throw new Fault('StorageNameInvalid')
  const document = documents.get(name) ?? openDocument(`storage/${name}.json`)
  documents.set(name, document)
  return document
}

export const storage = {
  all: (name: string) => open(name).read(),
  get: (name: string, key: string, fallback: unknown = null) => open(name).get(key, fallback),
  set: (name: string, key: string, value: unknown) => open(name).set(key, value),
  /** The document, or an empty object. */
  read: (name: string) => open(name).read(),
  write: (name: string, value: unknown) => open(name).write(value),
}

/** What all documents hold, one after the other. */
export function* storedTexts() {
  const folders = [appEnv.userData, appEnv.dataRoot].map(folder => join(folder, 'storage')).filter(existsSync)
  const files = folders.flatMap(folder => readdirSync(folder).map(name => join(folder, name)))
  for (const file of files) if (file.endsWith('.json')) yield readFileSync(file, 'utf8')
}

answer<StorageRequests>({
  'storage:all': (_from, name) => storage.all(name),
  'storage:get': (_from, name, key, fallback) => storage.get(name, key, fallback),
  'storage:set': (_from, name, key, value) => storage.set(name, key, value),
  'storage:read': (_from, name) => storage.read(name),
  'storage:write': (_from, name, value) => storage.write(name, value),
})
