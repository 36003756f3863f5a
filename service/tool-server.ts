/** Servers that offer tools to models, asked as their protocol wants it: within a session, and with answers as they come. */
import type { FetchLike, Transport } from '@modelcontextprotocol/client'
import { Readable } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { withinMemory } from '../contract/answer'
import { AppConfig } from '../contract/config'
import { send } from './http'

/** A tool may work for as long as it likes. */
const timeout = 2 ** 31 - 1

/** What a server says to the end of its session changes nothing any more. Milliseconds that it has for that. */
const endingTime = 1000

/** Statuses whose answers may have no body. */
const bare = [204, 205, 304]

/** For the protocol's client, which asks as browsers do. */
const fetch: FetchLike = async (url, { method, headers, body, signal } = {}) => {
  const answer = await send(String(url), {
    method,
    headers: Object.fromEntries(new Headers(headers)),
    body: body as string,
    signal: signal ?? undefined,
  })
  const { status, statusText } = answer
  const chunks = bare.includes(status)
    ? null
    : (Readable.toWeb(Readable.from(withinMemory(answer.body))) as ReadableStream)
  return new Response(chunks, { status, statusText, headers: answer.headers as Record<string, string> })
}

export async function openToolServer(address: string) {
  const { Client, SSEClientTransport, StreamableHTTPClientTransport } = await import('@modelcontextprotocol/client')

  async function connect(transport: Transport) {
    const client = new Client({ name: AppConfig.name, version: AppConfig.version })
    await client.connect(transport)
    return client
  }
  const transport = new StreamableHTTPClientTransport(new URL(address), { fetch })
  const send = transport.send.bind(transport)
  // The client would wait for ever for the answer of a server that is gone in the middle of it. One that has come stands.
  transport.send = (message, option) =>
    send(message, {
      ...option,
      onRequestStreamEnd() {
        if (!('method' in message) || !('id' in message)) return
        const error = { code: -32000, message: 'other side closed' }
        transport.onmessage?.({ jsonrpc: '2.0', id: message.id, error })
      },
    })
  const client = await connect(transport).catch(refusal =>
    // Older servers, and many bridges, keep one connection open for all answers.
    connect(new SSEClientTransport(new URL(address), { fetch })).catch(() => Promise.reject(refusal)),
  )
  return {
    listTools: async (): Promise<unknown[]> => (await client.listTools()).tools,
    callTool: (name: string, args: Record<string, unknown>): Promise<Record<string, any>> =>
      client.callTool({ name, arguments: args }, { timeout }),
    async close() {
      await Promise.race([transport.terminateSession().catch(() => {}), pause(endingTime)])
      await client.close()
    },
  }
}
