/** Speaks with a server that offers tools to models: JSON-RPC 2.0 over HTTP. */
import { isRecord, listOf, recordOf, recordsOf, textOf } from '../../../../contract/data'
import type { NodeField } from '../../document'

export const mcpPresets = [{ label: 'Lumtrace', value: 'http://127.0.0.1:61000/mcp' }]

/** Milliseconds that a list may take. A tool may work for as long as it likes. */
const patience = 30_000

/** Fails with what the server says went wrong. */
async function ask(url: string, method: string, params: object, timeLimit?: number) {
  const data = { jsonrpc: '2.0', id: 1, method, params }
  const headers = { 'Content-Type': 'application/json' }
  const { result, error } = recordOf(await $mapi.misc.request({ url, method: 'POST', headers, data, timeLimit }))
  if (error) throw new Error(isRecord(error) ? textOf(error.message) || JSON.stringify(error) : textOf(error))
  return recordOf(result)
}

export interface McpTool {
  name: string
  description: string
  inputSchema: Record<string, any>
}

export async function listTools(url: string): Promise<McpTool[]> {
  const { tools } = await ask(url, 'tools/list', {}, patience)
  if (!Array.isArray(tools)) throw '无效的响应'
  return recordsOf(tools).map(({ name, description, inputSchema }) => ({
    name: textOf(name),
    description: textOf(description),
    inputSchema: recordOf(inputSchema),
  }))
}

/** Only objects need more than a text. */
export const mcpToolFields = ({ inputSchema }: McpTool): NodeField[] =>
  Object.entries(recordOf(inputSchema.properties)).map(([name, schema]) => ({
    name,
    type: recordOf(schema).type === 'object' ? 'json' : 'text',
  }))

export async function callTool(url: string, name: string, args: object) {
  const { content, isError } = await ask(url, 'tools/call', { name, arguments: args })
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
