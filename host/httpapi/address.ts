/** The addresses and ports on which the HTTP API can listen. */
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { getNetworkInterfaces } from '../../service/misc'

export const loopback = '127.0.0.1'

export function isPrivateIpv4(address: string) {
  const [first, second] = address.split('.').map(Number)
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168)
}

/** The machine's address in the local network: a private one before any other. */
export function chooseLanAddress(addresses = getNetworkInterfaces().map(({ address }) => address)): string {
  return addresses.find(isPrivateIpv4) ?? addresses[0] ?? loopback
}

export async function findFreePort(): Promise<number> {
  const listener = createServer().listen(0, loopback)
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  listener.close()
  await once(listener, 'close')
  return port
}
