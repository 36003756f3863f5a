/** Zip archives, plain HTTP requests, texts of unknown character sets and the machine's addresses. */
import { networkInterfaces } from 'node:os'
import type { NetworkAddress } from '../contract/record'
import { send } from './http'
import { getZipFileContent, unzip, zip } from './zip'

export interface RequestOption {
  url: string
  method?: string
  responseType?: 'json' | 'text' | 'arraybuffer'
  headers?: Record<string, string>
  /** An object goes as JSON. */
  data?: unknown
  /** Milliseconds that the whole answer may take. Without it there is no end. */
  timeLimit?: number
}

/** Answers the body of a response with status 200; every other status is a failure. */
export async function request(option: RequestOption): Promise<any> {
  const { url, method = 'GET', responseType = 'json', data, timeLimit } = option
  const headers = new Headers(option.headers)
  const isPlain = typeof data === 'string' || data instanceof ArrayBuffer || ArrayBuffer.isView(data)
  if (data && !isPlain && !headers.has('content-type')) headers.set('content-type', 'application/json')
  const body = data ? (isPlain ? data : JSON.stringify(data)) : undefined
  const signal = timeLimit ? AbortSignal.timeout(timeLimit) : undefined
  const response = await send(url, { method, headers: [...headers], body: body as string | undefined, signal })
  if (response.status !== 200) {
    await response.body?.cancel()
    throw new Error(`Request failed with status code ${response.status}`)
  }
  if (responseType === 'arraybuffer') return new Uint8Array(await response.arrayBuffer())
  const text = await response.text()
  return responseType === 'json' ? JSON.parse(text) : text
}

/** The addresses under which other machines may reach this one. */
export function getNetworkInterfaces(): NetworkAddress[] {
  return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address, family, internal }) => ({ name, address, family, internal })),
  )
}

/** Reads a text whose character set nobody tells. */
export async function bufferToUtf8(bytes: Uint8Array) {
  // What knows them all is large, and most pages never need it.
  const { CharsetUtil } = await import('./charset')
  return CharsetUtil.bufferToUtf8(bytes)
}

export const MiscService = { getZipFileContent, unzip, zip, request, getNetworkInterfaces, bufferToUtf8 }
