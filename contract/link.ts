/** What the desktop layer lays into every page of our own before the page's first script, as `window.velmoraLink`. */
import type { MainProcessMessage } from './message'
import type { NetworkAddress, PlatformArch, PlatformName } from './record'

/** What page code may ask at once, without a request. */
export interface PageFacts {
  platformName: PlatformName | null
  platformArch: PlatformArch | null
  packaged: boolean
  userAgent: string
  networkInterfaces: NetworkAddress[]
  /** Address of the maker's site, or empty. */
  site: string
}

export interface HostLink {
  facts: PageFacts
  /** Before that, whatever is sent waits. */
  connected: Promise<void>
  /** Sends one request to the host; fails with the text of the host's failure. */
  request(channel: string, args: unknown[]): Promise<any>
  /** Sends a message that has no answer. */
  send(channel: string, data: unknown): void
  /** Sets the one receiver of the host's messages; what came earlier is handed over first. */
  receive(receiver: (message: MainProcessMessage) => void): void
}
