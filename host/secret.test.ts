/*
 * Asks for secrets through the channels and then looks at the files that result. The first test
 * has no desktop store within reach, so the key lands in a file; the second talks to a small store
 * that startSecretStore plays on a bus of its own. That store reads its state anew at each call,
 * so a test locks or opens it by setting a field.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { sessionBus } from '../shell/dbus'
import { ownFolders } from '../test/folders'
import { ask } from './channels'
import './secret'

// No bus listens here, so makeKey falls back to secrets.key. Without this the test could reach the
// store of whoever runs it.
process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'

test('secrets are encrypted and for their user alone; what is damaged is set aside before new ones are kept', async () => {
  const { dataRoot } = ownFolders()
  expect(await ask('secret:all', 'model')).toEqual({})
  // Both start from nothing. If the second did not wait for the first, one would write back a
  // state that lacks the other's name.
  await Promise.all([ask('secret:set', 'model', 'a', 'first 一'), ask('secret:set', 'model', 'b', 'second')])
  await ask('secret:set', 'model', 'b', '')
  expect(await ask('secret:all', 'model')).toEqual({ a: 'first 一' })
  for (const name of ['secrets', 'secrets.key']) expect(statSync(join(dataRoot, name)).mode & 0o777).toBe(0o600)
  expect(Buffer.from(readFileSync(join(dataRoot, 'secrets'), 'utf8'), 'base64').includes('first')).toBe(false)

  // As base64 this gives 5 bytes, too few for the 12 of the start and the 16 of the tag, so
  // decrypt throws.
  writeFileSync(join(dataRoot, 'secrets'), 'damaged')
  await expect(ask('secret:all', 'model')).rejects.toThrow('SecretsUnreadable')
  await ask('secret:set', 'model', 'c', 'third')
  expect(await ask('secret:all', 'model')).toEqual({ c: 'third' })
  const [kept] = readdirSync(dataRoot).filter(name => name.includes('.broken-'))
  expect(readFileSync(join(dataRoot, kept), 'utf8')).toBe('damaged')
})

test("the desktop's store keeps what opens them, and while it is locked nothing is written", async () => {
  const { dataRoot } = ownFolders()
  const store = await startSecretStore()
  await ask('secret:set', 'model', 'a', 'first')
  expect(readdirSync(dataRoot)).toEqual(['secrets'])
  // 32 random bytes make 44 characters of base64.
  expect(store.secret).toHaveLength(44)

  store.isLocked = true
  const before = readFileSync(join(dataRoot, 'secrets'), 'utf8')
  await expect(ask('secret:all', 'model')).rejects.toThrow('SecretsLocked')
  await expect(ask('secret:set', 'model', 'a', 'second')).rejects.toThrow('SecretsLocked')
  expect(readdirSync(dataRoot)).toEqual(['secrets'])
  expect(readFileSync(join(dataRoot, 'secrets'), 'utf8')).toBe(before)

  // The user does not see the question.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The prompt returns with no answer from the user, and the faked clock jumps a minute, so a wait
  // on setTimeout ends at once.
  store.prompt = () => void vi.advanceTimersByTime(60_000)
  await expect(ask('secret:all', 'model')).rejects.toThrow('SecretsLocked')

  store.isLocked = false
  expect(await ask('secret:all', 'model')).toEqual({ a: 'first' })
})

/** As much of a desktop's secret store as one secret needs. Its user refuses to open it while it is locked. */
async function startSecretStore() {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'])
  onTestFinished(() => void daemon.kill())
  // The daemon prints its address first; it has to be in place before sessionBus connects.
  process.env.DBUS_SESSION_BUS_ADDRESS = String(await once(daemon.stdout, 'data')).trim()
  const bus = await sessionBus()
  const store = {
    isLocked: false,
    secret: '',
    prompt(): void {
      throw new Error('refused')
    },
  }
  const offer = (path: string, kind: string, methods: Record<string, [string, string]>, object: object) =>
    bus.offer(path, { name: `org.freedesktop.Secret.${kind}`, methods, properties: {} }, object)

  offer(
    '/org/freedesktop/secrets',
    'Service',
    { OpenSession: ['sv', 'vo'], SearchItems: ['a{ss}', 'aoao'], Unlock: ['ao', 'aoo'] },
    {
      OpenSession: () => [['s', ''], '/session'],
      // The first list holds what is unlocked, the second what is locked. Before a key is written
      // both are empty.
      SearchItems: () => (store.isLocked ? [[], ['/item']] : [store.secret ? ['/item'] : [], []]),
      Unlock: (paths: string[]) => (store.isLocked ? [[], '/prompt'] : [paths, '/']),
    },
  )
  offer(
    '/org/freedesktop/secrets/aliases/default',
    'Collection',
    { CreateItem: ['a{sv}(oayays)b', 'oo'] },
    {
      // A secret is a structure of session, parameters, value and content type; only the value is
      // kept.
      CreateItem(_properties: unknown, [, , secret]: Buffer[]) {
        store.secret = String(secret)
        return ['/item', '/']
      },
    },
  )
  offer(
    '/item',
    'Item',
    { GetSecret: ['o', '(oayays)'] },
    {
      GetSecret: (session: string) => [session, [], Buffer.from(store.secret), 'text/plain'],
    },
  )
  offer('/prompt', 'Prompt', { Prompt: ['s', ''] }, { Prompt: () => store.prompt() })
  // The name is claimed last, so whoever finds the store by it also finds its objects.
  const name = { member: 'RequestName', signature: 'su', body: ['org.freedesktop.secrets', 0] }
  const own = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }
  await bus.call({ ...own, ...name })
  return store
}
