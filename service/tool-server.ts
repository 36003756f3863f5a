/** Servers that offer tools to models, asked as their protocol wants it: within a session, and with answers as they come. */
import type { Transport } from '@modelcontextprotocol/client'
import { setTimeout as pause } from 'node:timers/promises'
import { AppConfig } from '../contract/config'
import { longestAnswer } from './http'

/** A tool may work for as long as it likes. */
const timeout = 2 ** 31 - 1

/** What a server says to the end of its session changes nothing any more. Milliseconds that it has for that. */
const endingTime = 1000

export async function openToolServer(address: string) {
  const { Client, SSEClientTransport, StreamableHTTPClientTransport } = await import('@modelcontextprotocol/client')
  const { Agent, fetch } = await import('undici')
  const dispatcher = new Agent({ headersTimeout: 0, bodyTimeout: 0, maxResponseSize: longestAnswer })
  const patient = { fetch: ((url: string, init: object) => fetch(url, { ...init, dispatcher })) as any }

  async function connect(transport: Transport) {
    const client = new Client({ name: AppConfig.name, version: AppConfig.version })
    await client.connect(transport)
    return client
  }
  const transport = new StreamableHTTPClientTransport(new URL(address), patient)
  const client = await connect(transport).catch(refusal =>
    // Older servers, and many bridges, keep one connection open for all answers.
    connect(new SSEClientTransport(new URL(address), patient)).catch(() => Promise.reject(refusal)),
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
