/**
 * What runs in every page of our own before its first script. The function goes to the page as text, so it may use
 * nothing from outside itself.
 */
import type { HostLink, PageFacts } from '../contract/link'
import type { MainProcessMessage } from '../contract/message'

export interface PageStart {
  facts: PageFacts
  bridge: boolean
}

/** What the host hands to `velmoraDeliver`. */
export type Delivery = { id: number; value?: unknown; fault?: string } | { message: MainProcessMessage }

export function startPage({ facts, bridge }: PageStart) {
  const page = window as any
  const call = page.velmoraCall as (text: string) => void
  delete page.velmoraCall
  if (window !== window.top) return

  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const early: MainProcessMessage[] = []
  let receiver: ((message: MainProcessMessage) => void) | undefined
  let lastId = 0

  const request = (channel: string, args: unknown[]) =>
    new Promise<any>((resolve, reject) => {
      // JSON knows no undefined, and a null would keep a handler's own default from standing in.
      while (args.length && args.at(-1) === undefined) args = args.slice(0, -1)
      call(JSON.stringify({ id: ++lastId, channel, args }))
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

  if (bridge && location.protocol === 'file:') {
    const link: HostLink = {
      facts,
      request,
      send: (channel, data) => call(JSON.stringify({ channel, data })),
      receive(next) {
        receiver = next
        early.splice(0).forEach(next)
      },
    }
    Object.defineProperty(page, 'velmoraLink', { value: link })
  }
}
