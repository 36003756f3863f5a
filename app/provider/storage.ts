/** Where the providers are kept: their settings in a document, their keys among the user's secrets. */
import { recordOf } from '../../contract/data'
import { Dialog } from '../lib/dialog'
import { taskErrorMessage } from '../lib/error'
import { throttleByKey } from '../lib/throttle'
import { documentOf, readProviders } from './list'
import { buildIn, type ModelProvider } from './provider'

const name = 'models'
const kind = 'model'

/** Milliseconds between two writes: the fields of the settings call for one with every key that is pressed. */
const pause = 200

export function createProviderStorage(current: () => ModelProvider[]) {
  /** The keys as they stand among the secrets, by provider. */
  let stored: Record<string, string> = {}
  /** Providers whose key stands in the document and nowhere else, as an earlier version has left it. */
  let onlyInDocument: string[] = []
  const deleted = new Set<string>()
  let writing = Promise.resolve()
  let isSaved = true
  let told = ''

  const unstored = () => current().filter(({ id, data }) => id !== buildIn && data.apiKey !== (stored[id] ?? ''))

  async function read() {
    // The user has typed them while the secrets were locked.
    const typed = new Map(unstored().map(({ id, data }) => [id, data.apiKey]))
    const document = recordOf(await $mapi.storage.read(name))
    let problem = ''
    const keys: Record<string, string> = await $mapi.secret.all(kind).catch(error => {
      problem = taskErrorMessage(error)
      return {}
    })
    const providers = readProviders(document)
    const onlyHere = providers.filter(({ id, data }) => data.apiKey && !keys[id]).map(({ id }) => id)
    for (const { id, data } of providers) data.apiKey = typed.get(id) ?? (keys[id] || data.apiKey)
    return {
      providers,
      stored: recordOf(recordOf(document.providerData)[buildIn]),
      problem,
      /** Called as the providers take their place: a key that the current ones lack would be removed. */
      take() {
        stored = keys
        onlyInDocument = onlyHere
      },
    }
  }

  async function storeKey(id: string, key: string) {
    await $mapi.secret.set(kind, id, key)
    stored[id] = key
    deleted.delete(id)
    onlyInDocument = onlyInDocument.filter(one => one !== id)
  }

  /** Keys first. While one can't be stored, a document that still holds a key of its own stays as it is. */
  async function write() {
    isSaved = false
    let problem: unknown
    for (const id of deleted) await storeKey(id, '').catch(error => (problem = error))
    for (const { id, data } of unstored()) await storeKey(id, data.apiKey).catch(error => (problem = error))
    try {
      if (problem && onlyInDocument.length) throw problem
      await $mapi.storage.write(name, documentOf(current()))
      isSaved = true
    } catch (error) {
      problem = error
    }
    const text = problem ? taskErrorMessage(problem) : ''
    if (text && text !== told) Dialog.tipError(text)
    told = text
  }

  const writeSoon = throttleByKey((_name: string) => void (writing = writing.then(write)), pause)

  return {
    read,
    save: () => writeSoon(name),
    /** Writes what is still to be written; answers whether the document has it all. */
    async flush() {
      writeSoon.flush(name)
      await writing
      // The secrets may be open by now.
      if (told) await (writing = writing.then(write))
      return isSaved
    },
    /** Its key is removed with the next write. */
    forget: (id: string) => void deleted.add(id),
  }
}
