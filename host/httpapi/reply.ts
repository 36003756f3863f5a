/** What the routes share: their answers, their failures, and waiting for something to end. */
import { setMaxListeners } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import type { Request, Response } from 'express'
import { recordOf } from '../../contract/data'
import { log } from '../log'

export type Fields = Record<string, any>

/** The client asked for something that cannot be; the text is its answer. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly httpStatus = 400,
  ) {
    super(message)
  }
}

/** Aborted while the API stops, so that no waiting request holds it up. */
let stopping: AbortController
export const endPolls = () => stopping.abort()
export function allowPolls() {
  stopping = new AbortController()
  // Any number of requests may wait.
  setMaxListeners(0, stopping.signal)
}
allowPolls()

export function sendReply(response: Response, httpStatus: number, body: object) {
  if (stopping.signal.aborted) response.set('Connection', 'close')
  response.status(httpStatus).json(body)
}

/** For a client that has sent its fields under another type, as many do unless they are told: none of them was read. */
const hintFor = (request: Request) =>
  request.headers['content-length'] !== '0' && request.is(['json', 'multipart']) === false
    ? '. JSON needs the header Content-Type: application/json'
    : ''

export function guardRoute(handler: (request: Request, response: Response) => Promise<void>) {
  return async (request: Request, response: Response) => {
    try {
      await handler(request, response)
    } catch (error) {
      if (error instanceof Refusal)
        return sendReply(response, error.httpStatus, { code: -1, msg: error.message + hintFor(request) })
      log.error('httpserver.route.error', { path: request.baseUrl + request.path, error })
      sendReply(response, 500, { code: -1, msg: `Internal error: ${error}` })
    }
  }
}

/** A route that takes the fields of a JSON body and answers data. */
export function dataRoute(handler: (fields: Fields) => unknown) {
  return guardRoute(async (request, response) => {
    sendReply(response, 200, { code: 0, data: await handler(recordOf(request.body)) })
  })
}

/** The text of a field that the route cannot do without. */
export function required(fields: Fields, name: string): string {
  const value = fields[name]
  if (!value || !['string', 'number'].includes(typeof value)) throw new Refusal(`Missing ${name}`)
  return String(value)
}

/** Asks until there is an answer; the last time is at the deadline or when the API stops. */
export async function pollUntilDone<T>(
  probe: () => Promise<T | null>,
  timeoutMs: number,
  intervalMs: number,
): Promise<{ finished: true; result: T } | { finished: false; result?: undefined }> {
  const deadline = Date.now() + timeoutMs
  const { signal } = stopping
  while (true) {
    const result = await probe()
    if (result !== null) return { finished: true, result }
    if (signal.aborted || Date.now() >= deadline) return { finished: false }
    await setTimeout(intervalMs, undefined, { signal }).catch(() => {})
  }
}
