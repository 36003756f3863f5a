/**
 * Runs in every page of our own before its first script, and lays the link to the host into it. The function goes to
 * the page as text, so it may use nothing from outside itself.
 */
import type { HostLink, PageFacts } from '../contract/link'
import type { MainProcessMessage } from '../contract/message'

/** What a page says to the host; a request has an id and wants an answer. */
export type Saying =
  { id: number; channel: string; args: unknown[] } | { id?: undefined; channel: string; data: unknown }

/** What the host says to a page. */
export type Delivery = { id: number; value?: unknown; fault?: string } | { message: MainProcessMessage }

export type Ask = HostLink['request']

export interface PageStart {
  facts: PageFacts
  /** Of the host's socket for this page. */
  address: string
}

/** Answers the way to ask the desktop layer itself, or null in an inner frame and in a page without the bridge. */
export function connectPage(start: PageStart | null): Ask | null {
  if (!start || window !== window.top || location.protocol !== 'file:') return null
  const socket = new WebSocket(start.address)
  const connected = new Promise<void>(resolve => (socket.onopen = () => resolve()))
  // The browser may lose its connections. Whatever the page waits for would never come. Until they are back, the
  // browser may lose the reload, too.
  socket.onclose = () => {
    location.reload()
    setInterval(() => location.reload(), 5000)
  }
  const say = (saying: Saying) => {
    const text = JSON.stringify(saying)
    void connected.then(() => socket.send(text))
  }
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const early: MainProcessMessage[] = []
  let receiver: ((message: MainProcessMessage) => void) | undefined
  let lastId = 0

  const request: Ask = (channel, args) =>
    new Promise((resolve, reject) => {
      // JSON knows no undefined, and a null would keep a handler's own default from standing in.
      while (args.length && args.at(-1) === undefined) args = args.slice(0, -1)
      say({ id: ++lastId, channel, args })
      waiting.set(lastId, { resolve, reject })
    })

  socket.onmessage = ({ data }) => {
    const delivery: Delivery = JSON.parse(data)
    if ('message' in delivery) {
      if (receiver) receiver(delivery.message)
      else early.push(delivery.message)
      return
    }
    const { id, value, fault } = delivery
    const asked = waiting.get(id)
    waiting.delete(id)
    if (fault === undefined) asked?.resolve(value)
    else asked?.reject(new Error(fault))
  }

  const link: HostLink = {
    facts: start.facts,
    connected,
    request,
    send: (channel, data) => say({ channel, data }),
    receive(next) {
      receiver = next
      early.splice(0).forEach(next)
    },
  }
  Object.defineProperty(window, 'velmoraLink', { value: link })
  return request
}
