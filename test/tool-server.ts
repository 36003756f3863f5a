/** For tests: a server that offers tools to models, in JSON-RPC over HTTP. */
import { serve } from './serve'

const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='

const tools: Record<string, { description: string; takes: Record<string, string>; answer(args: any): unknown }> = {
  repeat: {
    description: 'Says what it is told',
    takes: { text: 'string', times: 'number', more: 'object' },
    answer: args => ({ content: [{ type: 'text', text: JSON.stringify(args) }] }),
  },
  draw: {
    description: 'Draws a dot',
    takes: {},
    answer: () => ({
      content: [
        { type: 'text', text: 'Here it ' },
        { type: 'image', data: dot, mimeType: 'image/png' },
        { type: 'text', text: 'is' },
      ],
    }),
  },
  refuse: {
    description: '',
    takes: {},
    answer: () => ({ content: [{ type: 'text', text: 'No ink' }], isError: true }),
  },
  sleep: { description: '', takes: {}, answer: () => null },
}

const properties = (takes: Record<string, string>) =>
  Object.fromEntries(Object.entries(takes).map(([name, type]) => [name, { type }]))

export async function startToolServer() {
  const server = await serve(async (request, response) => {
    const { id, method, params } = JSON.parse(Buffer.concat(await request.toArray()).toString())
    const say = (answer: object) =>
      response.setHeader('Content-Type', 'application/json').end(JSON.stringify({ jsonrpc: '2.0', id, ...answer }))
    if (method === 'tools/list') {
      const list = Object.entries(tools).map(([name, { description, takes }]) => ({
        name,
        description,
        inputSchema: { type: 'object', properties: properties(takes) },
      }))
      return say({ result: { tools: list } })
    }
    const tool = tools[params.name]
    if (!tool) return say({ error: { code: -32602, message: `Unknown tool: ${params.name}` } })
    const result = tool.answer(params.arguments)
    if (result) say({ result })
  })
  return { ...server, url: `${server.url}/mcp` }
}
