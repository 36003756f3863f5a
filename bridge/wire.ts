/**
 * How a page and its process call each other over their socket. Functions travel as numbers and may be called from the
 * other side, where their answer is awaited; so a record of functions becomes a handle with operations. Bytes travel as
 * they are, a page's stream is read chunk by chunk.
 */
import { Fault, faultText } from '../contract/fault'

type Path = (string | number)[]

/** What JSON cannot hold, and where it belongs. */
type Part = { path: Path } & (
  | { kind: 'function'; id: number }
  | { kind: 'stream'; read: number; cancel: number }
  | { kind: 'bytes'; length: number }
  | { kind: 'undefined' }
)

type Message = { parts?: Part[] } & (
  | { type: 'call'; id: number; name: string | number; value: unknown[] }
  | { type: 'answer'; id: number; value: unknown }
  | { type: 'failure'; id: number; text: string; isFault: boolean; value: object }
  | { type: 'forget'; id: number }
)

interface Waiting {
  resolve: (value: unknown) => void
  reject: (reason: unknown) => void
  /** The numbers of the functions that an operation may call back. */
  given: number[]
}

export interface Peer {
  call(name: string | number, args: unknown[]): Promise<any>
  receive(frame: string | Uint8Array): void
  /** Fails whatever still waits for the other side. */
  close(): void
  /** Waits until nothing that the other side has asked for is still being done. */
  idle(): Promise<unknown>
}

export function createPeer(
  send: (frame: string | Uint8Array) => void,
  answer: (name: string, args: unknown[]) => unknown = () => {},
): Peer {
  const functions = new Map<number, (...args: any[]) => unknown>()
  const waiting = new Map<number, Waiting>()
  const busy = new Set<Promise<void>>()
  const unused = new FinalizationRegistry<number>(id => closed || post({ type: 'forget', id }))
  const collected: string[] = []
  let count = 0
  let closed = false

  function keep(callback: (...args: any[]) => unknown) {
    functions.set(++count, callback)
    return count
  }

  /** A function of the other side. Whoever does not wait for its answer does not hear of its failure. */
  function distant(id: number) {
    const callback = (...args: unknown[]) => {
      const result = call(id, args)
      result.catch(() => {})
      return result
    }
    unused.register(callback, id)
    return callback
  }

  function call(name: string | number, value: unknown[]) {
    return new Promise<any>((resolve, reject) => {
      if (closed) throw new Fault('The page process has ended')
      const id = ++count
      const parts = post({ type: 'call', id, name, value })
      // What a callback is given, such as a handle, may be kept.
      const given = typeof name === 'string' ? functionsIn(parts) : []
      waiting.set(id, { resolve, reject, given })
    })
  }

  async function serve(id: number, name: string | number, args: unknown[]) {
    try {
      const value = await (typeof name === 'number' ? functions.get(name)?.(...args) : answer(name, args))
      if (!closed) post({ type: 'answer', id, value })
    } catch (thrown) {
      if (closed) return
      post({
        type: 'failure',
        id,
        text: faultText(thrown),
        isFault: thrown instanceof Fault,
        value: details(thrown),
      })
    }
  }

  /** What is said in one go, such as a file's lines, travels in one frame: a list of messages. */
  function sendCollected() {
    if (collected.length) send(`[${collected.splice(0)}]`)
  }

  function post(message: Message) {
    const parts: Part[] = []
    const bytes: Uint8Array[] = []
    const value = 'value' in message ? takeOut(message.value, [], null) : undefined
    const text = JSON.stringify({ ...message, value, parts: parts.length ? parts : undefined })
    if (bytes.length) {
      sendCollected()
      send(join(text, bytes))
    } else if (collected.push(text) === 1) queueMicrotask(sendCollected)
    return parts

    function takeOut(value: any, path: Path, holder: unknown): unknown {
      if (typeof value === 'function') return void parts.push({ path, kind: 'function', id: keep(value.bind(holder)) })
      if (value === undefined) return void (path.length && parts.push({ path, kind: 'undefined' }))
      if (value === null || typeof value !== 'object') return value
      if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
        const view = ArrayBuffer.isView(value)
          ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
          : new Uint8Array(value)
        bytes.push(view)
        return void parts.push({ path, kind: 'bytes', length: view.length })
      }
      if (typeof value.getReader === 'function') {
        const reader = value.getReader()
        const read = keep(() => reader.read())
        return void parts.push({ path, kind: 'stream', read, cancel: keep(reason => reader.cancel?.(reason)) })
      }
      if (typeof value.toJSON === 'function') return value
      if (Array.isArray(value)) return value.map((item, i) => takeOut(item, [...path, i], value))
      const members = Object.entries(value).filter(([, item]) => item !== undefined)
      return Object.fromEntries(members.map(([key, item]) => [key, takeOut(item, [...path, key], value)]))
    }
  }

  function receive(frame: string | Uint8Array) {
    if (typeof frame === 'string') return void JSON.parse(frame).forEach((message: Message) => handle(putBack(message)))
    const { message, bytes } = split(frame)
    handle(putBack(message, bytes))
  }

  function putBack(message: Message, bytes: Uint8Array = new Uint8Array()) {
    let at = 0
    for (const part of message.parts ?? []) {
      if (part.kind === 'bytes') put(message, part.path, bytes.subarray(at, (at += part.length)))
      else if (part.kind === 'function') put(message, part.path, distant(part.id))
      else if (part.kind === 'undefined') put(message, part.path, undefined)
      else {
        const reader = { read: ahead(distant(part.read)), cancel: distant(part.cancel) }
        put(message, part.path, { getReader: () => reader })
      }
    }
    return message
  }

  function handle(message: Message) {
    if (message.type === 'forget') return void functions.delete(message.id)
    if (message.type === 'call') {
      const task = serve(message.id, message.name, message.value)
      busy.add(task)
      return void task.finally(() => busy.delete(task))
    }
    // After the end, answers to what has been given up may still arrive.
    const asked = waiting.get(message.id)
    waiting.delete(message.id)
    // An operation that leaves no handle has ended, and calls nothing back. The other side would forget the functions
    // late, as it has little memory to collect, while each may hold a whole page.
    if (!functionsIn(message.parts).length) asked?.given.forEach(id => functions.delete(id))
    if (message.type === 'answer') return asked?.resolve(message.value)
    const failure = message.isFault ? new Fault(message.text) : new Error(message.text)
    asked?.reject(Object.assign(failure, message.value))
  }

  return {
    call,
    receive,
    close() {
      closed = true
      for (const { reject } of waiting.values()) reject(new Fault('The page process has ended'))
      waiting.clear()
      functions.clear()
    },
    idle: () => Promise.all(busy),
  }
}

const functionsIn = (parts: Part[] = []) => parts.flatMap(part => (part.kind === 'function' ? [part.id] : []))

/** What an error tells beside its text, such as its code. */
const details = (thrown: unknown) =>
  thrown instanceof Error
    ? Object.fromEntries(Object.entries(thrown).filter(([, value]) => Object(value) !== value))
    : {}

/** Asks for the next chunks before they are wanted, so that they don't each wait for the way there and back. */
function ahead<Chunk>(read: () => Promise<Chunk>) {
  const coming: Promise<Chunk>[] = []
  return () => {
    while (coming.length < 8) coming.push(read())
    return coming.shift()!
  }
}

function put(message: any, path: Path, value: unknown) {
  const last = path.length ? path[path.length - 1] : 'value'
  const holder = path.length ? path.slice(0, -1).reduce((inner, key) => inner[key], message.value) : message
  holder[last] = value
}

/** The length of the text, the text, then all bytes one after another. */
function join(text: string, bytes: Uint8Array[]) {
  const head = new TextEncoder().encode(text)
  const frame = new Uint8Array(bytes.reduce((sum, part) => sum + part.length, 4 + head.length))
  new DataView(frame.buffer).setUint32(0, head.length)
  frame.set(head, 4)
  let at = 4 + head.length
  for (const part of bytes) {
    frame.set(part, at)
    at += part.length
  }
  return frame
}

function split(frame: Uint8Array) {
  const length = new DataView(frame.buffer, frame.byteOffset).getUint32(0)
  return {
    message: JSON.parse(new TextDecoder().decode(frame.subarray(4, 4 + length))),
    bytes: frame.subarray(4 + length),
  }
}
