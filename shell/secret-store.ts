/** A secret of ours in the store that the desktop keeps for them, such as GNOME Keyring or KWallet. */
import { sessionBus } from './dbus'

interface SystemSecret {
  /** Nothing while there is none. */
  read(): Promise<string | undefined>
  write(secret: string): Promise<void>
}

const attributes = ['a{ss}', [['application', 'velmora']]]
const nowhere = '/'
/** Milliseconds for the user to answer the store, whose question may lie unseen behind a window. */
const patience = 60_000

/** Null where there is no such store. While it is locked, reading and writing ask the user to open it. */
export async function openSystemSecret(): Promise<SystemSecret | null> {
  try {
    return await connect()
  } catch {
    return null
  }
}

async function connect(): Promise<SystemSecret> {
  const bus = await sessionBus()
  const call = (path: string, kind: string, member: string, signature?: string, ...body: unknown[]) =>
    bus.call({
      destination: 'org.freedesktop.secrets',
      path,
      interface: `org.freedesktop.Secret.${kind}`,
      member,
      ...(signature && { signature, body }),
    })
  const service = (member: string, signature: string, ...body: unknown[]) =>
    call('/org/freedesktop/secrets', 'Service', member, signature, ...body)

  // The session bus belongs to the user alone, so the secret crosses it as it is.
  const [, session] = await service('OpenSession', 'sv', 'plain', ['s', ''])

  /** What the store has to ask the user first. */
  async function ask(prompt: string) {
    if (prompt === nowhere) return
    await new Promise<void>((resolve, reject) => {
      setTimeout(reject, patience, new Error('The user has not answered')).unref()
      const completed = { path: prompt, interface: 'org.freedesktop.Secret.Prompt', member: 'Completed' }
      const settle = ([dismissed]: [boolean]) => (dismissed ? reject(new Error('The user has refused')) : resolve())
      bus
        .onSignal(completed, settle as (body: any[]) => void)
        .then(() => call(prompt, 'Prompt', 'Prompt', 's', ''))
        .catch(reject)
    })
  }

  return {
    async read() {
      const [[open], [locked]] = await service('SearchItems', 'a{ss}', attributes[1])
      if (!open && !locked) return
      if (!open) await ask((await service('Unlock', 'ao', [locked]))[1])
      const [[, , secret]] = await call(open ?? locked, 'Item', 'GetSecret', 'o', session)
      return String(secret)
    },
    async write(secret) {
      const properties = [
        ['org.freedesktop.Secret.Item.Label', ['s', 'Velmora']],
        ['org.freedesktop.Secret.Item.Attributes', attributes],
      ]
      const collection = '/org/freedesktop/secrets/aliases/default'
      await ask((await service('Unlock', 'ao', [collection]))[1])
      const value = [session, [], Buffer.from(secret), 'text/plain']
      const [, prompt] = await call(collection, 'Collection', 'CreateItem', 'a{sv}(oayays)b', properties, value, true)
      await ask(prompt)
    },
  }
}
