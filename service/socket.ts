/** A socket on this machine for one page of ours. Its path is a secret that only the page has been told. */
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'

/** Calls back with each connection of the page; answers the address to give to the page, and how to stop. */
export async function listen(onPage: (socket: WebSocket) => void, isFree = () => true) {
  const secret = `/${randomBytes(32).toString('hex')}`
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 0 })
  const server = createServer((_request, response) => response.writeHead(403).end())
  server.on('upgrade', (request, stream, head) => {
    if (!isFree() || request.headers.origin !== 'file://' || !isSame(request.url ?? '', secret))
      return stream.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n')
    sockets.handleUpgrade(request, stream, head, onPage)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return { address: `ws://127.0.0.1:${port}${secret}`, close: () => void server.close() }
}

function isSame(path: string, secret: string) {
  const [given, expected] = [Buffer.from(path), Buffer.from(secret)]
  return given.length === expected.length && timingSafeEqual(given, expected)
}
