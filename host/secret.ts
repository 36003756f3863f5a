/**
 * Keys of the user for services, encrypted in a file. What opens the file lies in the desktop's store for secrets; where
 * there is none, in a file beside it.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { Fault } from '../contract/fault'
import type { SecretRequests } from '../contract/request'
import { openSystemSecret } from '../shell/secret-store'
import { answer } from './channels'
import { locateFile, writePrivateFile } from './document'
import { log } from './log'

/** By kind, then by name. */
type Secrets = Record<string, Record<string, string>>

const algorithm = 'aes-256-gcm'
const file = () => locateFile('secrets')
const keyFile = () => locateFile('secrets.key')

function encrypt(secrets: Secrets, key: Buffer) {
  const start = randomBytes(12)
  const cipher = createCipheriv(algorithm, key, start)
  const text = Buffer.concat([cipher.update(JSON.stringify(secrets)), cipher.final()])
  return Buffer.concat([start, cipher.getAuthTag(), text]).toString('base64')
}

function decrypt(text: string, key: Buffer): Secrets {
  const bytes = Buffer.from(text, 'base64')
  const decipher = createDecipheriv(algorithm, key, bytes.subarray(0, 12)).setAuthTag(bytes.subarray(12, 28))
  return JSON.parse(Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString())
}

/** Those who ask at the same time share one question to the user. */
let finding: Promise<Buffer | undefined> | undefined
const findKey = () => (finding ??= lookForKey().finally(() => (finding = undefined)))

/** Fails while nobody can say whether there is one. */
async function lookForKey(): Promise<Buffer | undefined> {
  if (existsSync(keyFile())) return Buffer.from(readFileSync(keyFile(), 'utf8'), 'base64')
  const store = await openSystemSecret()
  const found = await store?.read().catch(() => null)
  if (!store || found === null) throw new Fault('SecretsLocked')
  return found === undefined ? undefined : Buffer.from(found, 'base64')
}

/** Another data folder may have put a key there already: it serves all of them. */
async function makeKey(): Promise<Buffer> {
  const key = randomBytes(32)
  const text = key.toString('base64')
  rmSync(keyFile(), { force: true })
  const store = await openSystemSecret()
  try {
    const known = await store!.read()
    if (known) return Buffer.from(known, 'base64')
    await store!.write(text)
    if ((await store!.read()) === text) return key
  } catch {
    // There is no store, or the user keeps it closed.
  }
  writePrivateFile(keyFile(), text)
  return key
}

async function load(): Promise<{ secrets: Secrets; key?: Buffer }> {
  if (!existsSync(file())) return { secrets: {} }
  const key = await findKey()
  try {
    return { secrets: decrypt(readFileSync(file(), 'utf8'), key!), key }
  } catch {
    throw new Fault('SecretsUnreadable')
  }
}

/** What can no longer be read is set aside; what is only locked stays, and nothing is stored. */
async function loadForChange() {
  try {
    return await load()
  } catch (fault) {
    if (String(fault) !== 'SecretsUnreadable') throw fault
    const kept = `${file()}.broken-${Date.now()}`
    renameSync(file(), kept)
    log.error('Secrets.Broken', { kept })
    return { secrets: {} as Secrets, key: undefined }
  }
}

async function set(kind: string, name: string, value: string) {
  const { secrets, key } = await loadForChange()
  const { [name]: old = '', ...others } = secrets[kind] ?? {}
  if (old === value) return
  secrets[kind] = value ? { ...others, [name]: value } : others
  writePrivateFile(file(), encrypt(secrets, key ?? (await makeKey())))
  const stored = (await load()).secrets[kind]?.[name] ?? ''
  if (stored !== value) throw new Fault('SecretsUnreadable')
}

let last: Promise<unknown> = Promise.resolve()

export const secrets = {
  /** By name. Fails while they are locked. */
  all: async (kind: string) => (await load()).secrets[kind] ?? {},
  /** Answers once it can be read again. An empty value removes it. */
  set(kind: string, name: string, value: string) {
    const turn = last.then(() => set(kind, name, value))
    last = turn.catch(() => {})
    return turn
  },
}

answer<SecretRequests>({
  'secret:all': (_from, kind) => secrets.all(kind),
  'secret:set': (_from, kind, name, value) => secrets.set(kind, name, value),
})
