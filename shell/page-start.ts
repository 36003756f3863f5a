/**
 * Runs in every page of our own before its first script, and lays the link to the host into it. The function goes to
 * the page as text, so it may use nothing from outside itself.
 */
import type { HostLink, PageFacts } from '../contract/link'
import type { MainProcessMessage } from '../contract/message'

/** What a page says to the host; a request has an id and wants an answer. */
export type Saying =
  { id: number; channel: string; args: unknown[] } | { id?: undefined; channel: string; data: unknown }

/** What the host hands to `velmoraDeliver`. */
export type Delivery = { id: number; value?: unknown; fault?: string } | { message: MainProcessMessage }

export type Ask = HostLink['request']

/** Answers the way to ask the desktop layer itself, or null in an inner frame. */
export function connectPage(facts: PageFacts | null): Ask | null {
  const page = window as any
  const call = page.velmoraCall as (text: string) => void
  delete page.velmoraCall
  if (window !== window.top) return null

  const say = (saying: Saying) => call(JSON.stringify(saying))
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

  function deliver(text: string) {
    const delivery: Delivery = JSON.parse(text)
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
  Object.defineProperty(page, 'velmoraDeliver', { value: deliver })

  if (facts && location.protocol === 'file:') {
    const link: HostLink = {
      facts,
      request,
      send: (channel, data) => say({ channel, data }),
      receive(next) {
        receiver = next
        early.splice(0).forEach(next)
      },
    }
    Object.defineProperty(page, 'velmoraLink', { value: link })
  }
  return request
}
