/** The user's session bus, over which desktops offer their tray and file manager. */
interface Message {
  destination: string
  path: string
  interface: string
  member: string
  signature?: string
  body?: unknown[]
}

export interface SessionBus {
  name: string
  /** Answers all that the method gives. */
  call(message: Message): Promise<any[]>
  /** Offers an object's methods and properties to others; each with its signature, methods also with their answer's. */
  offer(path: string, description: InterfaceDescription, object: object): void
  onSignal(message: Omit<Message, 'destination'>, listener: (body: any[]) => void): Promise<void>
}

interface InterfaceDescription {
  name: string
  methods: Record<string, [takes: string, gives: string]>
  properties: Record<string, string>
  signals?: Record<string, [string]>
}

let connection: Promise<SessionBus> | undefined

/** Fails where no session bus runs. */
export function sessionBus(): Promise<SessionBus> {
  connection ??= connect()
  connection.catch(forget)
  return connection
}

const forget = () => (connection = undefined)

async function connect(): Promise<SessionBus> {
  const { default: dbus } = await import('@homebridge/dbus-native')
  const bus = (dbus as any).sessionBus()
  const invoke = (message: Message) =>
    new Promise<any[]>((resolve, reject) =>
      bus.invoke(message, (error: any, ...answer: unknown[]) =>
        error ? reject(new Error(`${error.name}: ${[error.message].flat().join(' ')}`)) : resolve(answer),
      ),
    )
  const own = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }
  await new Promise<void>((resolve, reject) => {
    bus.connection.on('error', reject)
    invoke({ ...own, member: 'GetId' }).then(() => resolve(), reject)
  })
  bus.connection.on('end', forget)
  bus.connection.stream.unref()
  return {
    name: bus.name,
    call: invoke,
    offer: (path, description, object) => bus.exportInterface(object, path, description),
    async onSignal({ path, interface: from, member }, listener) {
      bus.signals.on(bus.mangle(path, from, member), listener)
      const rule = `type='signal',path='${path}',interface='${from}',member='${member}'`
      await invoke({ ...own, member: 'AddMatch', signature: 's', body: [rule] })
    },
  }
}
