/**
 * Speaks with a server that offers tools to models: JSON-RPC 2.0 over HTTP. A plain request is enough for some; those that
 * refuse it get all that their protocol asks for.
 */
import { isRecord, jsonOf, listOf, recordOf, recordsOf, textOf } from '../../../../contract/data'
import { faultText } from '../../../../contract/fault'
import { checkAddress } from '../../../lib/checkAddress'
import type { NodeField } from '../../document'

export const mcpPresets = [{ label: 'Lumtrace', value: 'http://127.0.0.1:61000/mcp' }]

/** Milliseconds that a list may take. A tool may work for as long as it likes. */
const patience = 30_000

/** Fails with what the server says went wrong. */
async function ask(url: string, method: string, params: object, timeLimit?: number) {
  checkAddress(url)
  const data = { jsonrpc: '2.0', id: 1, method, params }
  // There is no such version. Whoever knows the protocol refuses it before the tool works, where some would otherwise let
  // it work and answer in events; plain servers don't look at it.
  const headers = { 'Content-Type': 'application/json', 'MCP-Protocol-Version': 'none' }
  const { result, error } = recordOf(await $mapi.misc.request({ url, method: 'POST', headers, data, timeLimit }))
  if (error) throw new Error(isRecord(error) ? textOf(error.message) || JSON.stringify(error) : textOf(error))
  return recordOf(result)
}
type Answer = Record<string, any>

export interface McpTool {
  name: string
  description: string
  inputSchema: Record<string, any>
}

export const listTools = (url: string): Promise<McpTool[]> =>
  unlessRefused(ask(url, 'tools/list', {}, patience), url, async server => ({ tools: await server.listTools() })).then(
    ({ tools }) => readTools(tools),
  )

function readTools(tools: unknown) {
  if (!Array.isArray(tools)) throw '无效的响应'
  return recordsOf(tools).map(({ name, description, inputSchema }) => ({
    name: textOf(name),
    description: textOf(description),
    inputSchema: recordOf(inputSchema),
  }))
}

type Server = Awaited<ReturnType<typeof $mapi.misc.openToolServer>>

/** Asks in another way after a refusal only: behind any other failure the tool may have done its work. */
async function unlessRefused(answer: Promise<Answer>, url: string, again: (server: Server) => Promise<Answer>) {
  try {
    return await answer
  } catch (error) {
    if (!/status code 4\d\d$/.test(faultText(error))) throw error
    // Something that is no tool server refuses this, too, but in words for browsers: the first failure tells more.
    const server = await $mapi.misc.openToolServer(url).catch(() => Promise.reject(error))
    return again(server).finally(server.close)
  }
}

/** Only objects need more than a text. */
export const mcpToolFields = ({ inputSchema }: McpTool): NodeField[] =>
  Object.entries(recordOf(inputSchema.properties)).map(([name, schema]) => ({
    name,
    type: recordOf(schema).type === 'object' ? 'json' : 'text',
  }))

export async function callTool(url: string, name: string, inputs: Record<string, unknown>) {
  // Servers expect an empty object where an input is not given.
  const plain = Object.entries(inputs).map(([name, value]) => [name, isEmpty(value) ? {} : value])
  const answer = ask(url, 'tools/call', { name, arguments: Object.fromEntries(plain) })
  const { content, isError } = await unlessRefused(answer, url, async server => {
    const tool = readTools(await server.listTools()).find(tool => tool.name === name)
    return server.callTool(name, tool ? argumentsFor(tool, inputs) : inputs)
  })
  const items = listOf(content).map(recordOf)
  const of = (type: string) => items.filter(item => item.type === type)
  return {
    text: of('text')
      .map(({ text }) => textOf(text))
      .join(''),
    /** Base64, or whatever the tool gives in its place. */
    image: textOf(of('image').at(-1)?.data),
    isError: !!isError,
  }
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''

/** Fields and references give texts: each becomes what the tool wants. What is empty is left out, unless it must be there. */
function argumentsFor({ inputSchema: { properties, required } }: McpTool, inputs: Record<string, unknown>) {
  const args: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(inputs)) {
    const { type, anyOf } = recordOf(recordOf(properties)[name])
    const types = [type, ...recordsOf(anyOf).map(one => one.type)].flat()
    const isText = types.includes('string')
    if (!isEmpty(value)) args[name] = isText || typeof value !== 'string' ? value : valueOf(value, types)
    else if (isText && listOf(required).includes(name)) args[name] = ''
  }
  return args
}

function valueOf(text: string, types: unknown[]) {
  const value = jsonOf(text) ?? text
  return types.includes('array') && !Array.isArray(value) ? [value] : value
}
