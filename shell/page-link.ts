/** The socket between the host and the page of one window. The browser's own pipe breaks under large texts. */
import type { WebSocket } from 'ws'
import { faultText } from '../contract/fault'
import { listen } from '../service/socket'
import type { Delivery, Saying } from './page-start'

/** `answer` may throw: only the one request fails then. A page that is loaded anew connects anew. */
export async function openLink(
  answer: (channel: string, args: unknown[]) => unknown,
  heard: (channel: string, data: unknown) => void,
) {
  let page: WebSocket | undefined
  const early: string[] = []

  async function hear(said: Saying, from: WebSocket) {
    if (said.id === undefined) return heard(said.channel, said.data)
    const { id, channel, args } = said
    const text = (delivery: Delivery) => JSON.stringify(delivery)
    from.send(
      await Promise.resolve()
        .then(async () => text({ id, value: await answer(channel, args) }))
        .catch(error => text({ id, fault: faultText(error) })),
    )
  }

  const { address, close } = await listen(socket => {
    page?.terminate()
    page = socket
    socket.on('error', () => {}) // it closes then
    // Until the page is back, what it is told is kept.
    socket.on('close', () => page === socket && (page = undefined))
    socket.on('message', text => void hear(JSON.parse(String(text)), socket))
    early.splice(0).forEach(text => socket.send(text))
  })

  return {
    address,
    send(delivery: Delivery) {
      const text = JSON.stringify(delivery)
      if (page) page.send(text)
      else early.push(text)
    },
    close() {
      page?.terminate()
      close()
    },
  }
}
