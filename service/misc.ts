/** Zip archives, plain HTTP requests, texts of unknown character sets and the machine's addresses. */
import { networkInterfaces } from 'node:os'
import type { NetworkAddress } from '../contract/record'
import { send, type HttpRequest } from './http'
import { openToolServer } from './tool-server'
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
  const isPlain = typeof data === 'string' || data instanceof ArrayBuffer || ArrayBuffer.isView(data)
  const headers = { ...(data && !isPlain ? { 'content-type': 'application/json' } : {}), ...option.headers }
  const body = (!data || isPlain ? data || undefined : JSON.stringify(data)) as HttpRequest['body']
  const signal = timeLimit ? AbortSignal.timeout(timeLimit) : undefined
  const response = await send(url, { method, headers, body, signal })
  if (response.status !== 200) {
    response.drop()
    throw new Error(`Request failed with status code ${response.status}`)
  }
  if (responseType === 'arraybuffer') return new Uint8Array(await response.bytes())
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

export const MiscService = {
  getZipFileContent,
  unzip,
  zip,
  request,
  openToolServer,
  getNetworkInterfaces,
  bufferToUtf8,
}
