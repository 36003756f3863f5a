/** Zip archives, plain HTTP requests and the machine's addresses. */
import { networkInterfaces } from 'node:os'
import type { NetworkAddress } from '../contract/record'

/** The addresses under which other machines may reach this one. */
export function getNetworkInterfaces(): NetworkAddress[] {
  return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address, family, internal }) => ({ name, address, family, internal })),
  )
}
