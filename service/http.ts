/**
 * HTTP requests that wait as long as the other side needs: a model may think for longer than the usual 300 s. They reach
 * every port, also those that browsers refuse.
 */
import { pipeline, type Readable } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import type { Dispatcher, FormData } from 'undici'
import { withinMemory } from '../contract/answer'

/** Loads the client with the first request, since it takes a tenth of a second. */
const load = async () => {
  const { Agent, interceptors, request } = await import('undici')
  const agent = new Agent({ headersTimeout: 0, bodyTimeout: 0 })
  return { request, agent, redirect: interceptors.redirect({ maxRedirections: 20 }) }
}
let client: ReturnType<typeof load> | undefined

export interface HttpRequest {
  method?: string
  headers?: Record<string, string>
  body?: string | Uint8Array | FormData
  signal?: AbortSignal
  /** False answers a redirect as it is. */
  follow?: boolean
  /** How long the other side may say nothing before it is taken for lost, in milliseconds. Without it there is no end. */
  silence?: number
  dispatcher?: Dispatcher
}

const unpackers: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
}

export async function send(url: string, { follow = true, silence = 0, dispatcher, ...init }: HttpRequest = {}) {
  const { request, agent, redirect } = await (client ??= load())
  const headers = { ...usualHeaders, ...lowerCase(init.headers) }
  const { origin } = new URL(url)
  /** What the headers say, a key for instance, is meant for this server, and not for any other that it leads to. */
  const atHome: Dispatcher.DispatcherComposeInterceptor = dispatch => (options, handler) => {
    const { 'content-type': type } = headers
    const others = type ? { ...usualHeaders, 'content-type': type } : usualHeaders
    return dispatch({ ...options, headers: options.origin === origin ? options.headers : others }, handler)
  }
  const way = (dispatcher ?? agent).compose(follow ? [atHome, redirect] : [])
  const limits = { headersTimeout: silence, bodyTimeout: silence }
  const answer = await request(url, { ...init, ...limits, headers, dispatcher: way }).catch(error => {
    // A name with several addresses has a reason for each.
    throw error.errors?.at(-1) ?? error
  })
  const { statusCode, statusText } = answer
  const unpack = unpackers[String(answer.headers['content-encoding'])]
  const body: Readable = unpack ? (pipeline(answer.body, unpack(), () => {}) as any) : answer.body

  async function bytes() {
    const chunks: Buffer[] = []
    for await (const chunk of withinMemory<Buffer>(body)) chunks.push(chunk)
    return Buffer.concat(chunks)
  }
  const text = async () => new TextDecoder().decode(await bytes())
  return {
    status: statusCode,
    statusText,
    headers: answer.headers,
    ok: statusCode >= 200 && statusCode < 300,
    /** The answer as a stream, however long it is; the others take it whole. */
    body,
    bytes,
    text,
    json: async (): Promise<any> => JSON.parse(await text()),
    /** For callers that need nothing more of the answer. */
    drop: () => void body.on('error', () => {}).destroy(),
  }
}

const usualHeaders: Record<string, string> = {
  accept: '*/*',
  'accept-encoding': 'gzip, deflate, br',
  'user-agent': 'velmora',
}

/** The `silence` for files, in milliseconds: nothing tells that the network has gone in the middle of one. */
export const longestSilence = 60_000

const lowerCase = (headers: Record<string, string> = {}) =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
