/** How model-server modules send HTTP requests. */
import { setTimeout as pause } from 'node:timers/promises'
import { jsonOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { writeReceived } from '../../service/file/download'
import { longestSilence, send, type HttpRequest } from '../../service/http'
import { log } from '../log'
import { file } from '../services'

export const sleep = (milliseconds: number) => new Promise<void>(done => setTimeout(done, milliseconds))

export interface RequestOption {
  method?: string
  headers?: Record<string, string>
  /** "json" parses the answer; anything else gives its text. */
  responseType?: string
  /** How many times a failed request is repeated. */
  retry?: number
  /** Seconds. */
  retryInterval?: number
  /** Seconds that an answer may take. Without it there is no end. */
  timeout?: number
}

/**
 * Answers what the server says, whatever the status. An answer that is no JSON gives `code` -1; only a request that
 * gets no answer fails.
 */
export async function request(url: string, data?: any, option: RequestOption = {}): Promise<any> {
  const {
    method = 'GET',
    headers = { 'Content-Type': 'application/json' },
    responseType = 'json',
    retry = 0,
    retryInterval = 5,
    timeout,
  } = option
  const query = Object.entries(data ?? {}).map(([key, value]) => `${key}=${value}&`)
  const address = method === 'GET' ? `${url}?${query.join('')}` : url
  const body = method === 'POST' ? JSON.stringify(data) : undefined

  for (let repeated = 0; ; repeated++) {
    const last = repeated >= retry
    try {
      const signal = timeout ? AbortSignal.timeout(timeout * 1000) : undefined
      const text = await (await send(address, { method, headers, body, signal })).text()
      if (responseType !== 'json') return text
      const answer = jsonOf(text)
      if (answer !== undefined) return answer
      if (last) return { code: -1, msg: `ResponseError: ${text}` }
    } catch (thrown) {
      if (last) throw thrown
    }
    // What stands behind the "?" may hold a key.
    log.info('request', `retry ${repeated + 1} ${url.split('?')[0]}`)
    await sleep(retryInterval * 1000)
  }
}

export const requestGet = (url: string, data?: any, option?: RequestOption) =>
  request(url, data, { method: 'GET', ...option })

export const requestPost = (url: string, data?: any, option?: RequestOption) =>
  request(url, data, { method: 'POST', ...option })

/** Fails with the answer's `msg` unless its `code` is 0. */
export async function requestPostSuccess(url: string, data?: any, option?: RequestOption) {
  const answer = await requestPost(url, data, option)
  if (answer.code !== 0) throw new Fault(answer.msg)
  return answer
}

export async function requestUrlFileToLocal(url: string, path: string, option?: HttpRequest) {
  await writeReceived(path, (await fetchWell(url, option)).body)
}

/** The longest pause before a result is fetched again, in milliseconds. The work behind it may have taken hours. */
const longestPause = 64_000

/** Answers the path of a temp file. */
export async function fetchFile(url: string, signal: AbortSignal) {
  const path = await file.temp(file.ext(url) || 'tmp')
  for (let wait = 1000; ; wait *= 4)
    try {
      await requestUrlFileToLocal(url, path, { signal, silence: longestSilence })
      return path
    } catch (thrown) {
      signal.throwIfAborted()
      // What the server itself refuses it will refuse again. With 502 and its like a gateway says that it is away.
      const isRefused = thrown instanceof Fault && !(Number(thrown.cause) >= 500)
      if (isRefused || wait > longestPause) throw thrown
      await pause(wait, undefined, { signal }).catch(() => signal.throwIfAborted())
    }
}

interface EventSourceOption {
  method?: string
  headers?: Record<string, string>
  onMessage?: (text: string) => void
  onEnd?: () => void
}

/** Reads lines of "data: " and Base64 text as they come, until the line "data: [END]" or the end of the answer. */
export async function requestEventSource(url: string, data?: any, option: EventSourceOption = {}) {
  const { method = 'POST', headers = {}, onMessage = console.log, onEnd = () => console.log('[END]') } = option
  const response = await fetchWell(url, {
    method,
    headers: { 'Content-Type': 'application/json', ...headers },
    body: method === 'GET' ? undefined : JSON.stringify(data ?? {}),
  })
  const decoder = new TextDecoder()
  let rest = ''
  for await (const chunk of response.body) {
    const lines = (rest + decoder.decode(chunk, { stream: true })).split('\n')
    rest = lines.pop()!
    for (const line of lines) {
      if (line === 'data: [END]') return onEnd()
      if (line.startsWith('data: ')) onMessage(Buffer.from(line.slice(6).trim(), 'base64').toString())
    }
  }
}

async function fetchWell(url: string, init?: HttpRequest) {
  const response = await send(url, init)
  if (!response.ok) throw new Fault(`HTTP error! Status: ${response.status}`, { cause: response.status })
  return response
}
