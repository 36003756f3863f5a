/** HTTP requests that wait as long as the other side needs: a model may think for longer than the usual 300 s. */
import type { RequestInit } from 'undici'

/** Loads the client with the first request, since it takes a tenth of a second. */
const client = async () => {
  const { Agent, fetch } = await import('undici')
  return { fetch, dispatcher: new Agent({ headersTimeout: 0, bodyTimeout: 0 }) }
}
let loaded: ReturnType<typeof client> | undefined

export async function send(url: string, init: RequestInit = {}) {
  const { fetch, dispatcher } = await (loaded ??= client())
  return fetch(url, { dispatcher, ...init }).catch(error => {
    // The client itself says no more than "fetch failed"; a name with several addresses has a reason for each.
    const reason = error.cause?.errors?.at(-1) ?? error.cause
    throw reason?.message ? reason : error
  })
}
