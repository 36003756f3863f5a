/** For the tests: the HTTP API on a port of its own, and a client that knows its token. */
import './fixture'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll } from 'vitest'
import { createHttpApiApp } from './listener'

const listener = createServer(createHttpApiApp(0, 'secret', false)).listen(0, '127.0.0.1')
afterAll(() => void listener.close())

export const address = (path: string) => `http://127.0.0.1:${(listener.address() as AddressInfo).port}/api/${path}`
export const headers = { 'api-token': 'secret' }

/** A form is sent as such, anything else as JSON. Answers the data, or the status and text of a refusal. */
export async function post(path: string, body: object = {}) {
  const isForm = body instanceof FormData
  const response = await fetch(address(path), {
    method: 'POST',
    headers: isForm ? headers : { ...headers, 'Content-Type': 'application/json' },
    body: isForm ? body : JSON.stringify(body),
  })
  const { code, data, msg } = await response.json()
  return code ? `${response.status} ${msg}` : data
}
