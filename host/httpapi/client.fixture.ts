/** For the tests: the HTTP API on a port of its own, and a client that knows its token. */
import './fixture'
import { afterAll } from 'vitest'
import { serve } from '../../test/serve'
import { createHttpApiApp } from './app'

const { url, stop } = await serve(createHttpApiApp(0, 'secret'))
afterAll(stop)

export const address = (path: string) => `${url}/api/${path}`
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
