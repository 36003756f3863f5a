/**
 * For tests: a server that offers tools to models, in JSON-RPC over HTTP. At `strictUrl` it insists on its protocol, at
 * `statelessUrl` it keeps to it without sessions.
 */
import { serve } from './serve'

const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='

const tools: Record<string, { description: string; takes: Record<string, string>; answer(args: any): unknown }> = {
  repeat: {
    description: 'Says what it is told',
    takes: { text: 'string', times: 'number', more: 'object', parts: 'array' },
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
    const { id, method, params } = JSON.parse(Buffer.concat(await request.toArray()).toString() || '{}')
    const isStateless = request.url === '/stateless'
    const isStrict = isStateless || request.url === '/strict'
    const say = (answer: object) => {
      const text = JSON.stringify({ jsonrpc: '2.0', id, ...answer })
      response.setHeader('Content-Type', isStrict ? 'text/event-stream' : 'application/json')
      response.end(isStrict ? `event: message\ndata: ${text}\n\n` : text)
    }
    if (isStrict) {
      const { accept = '', 'mcp-session-id': session, 'mcp-protocol-version': version = '2025-03-26' } = request.headers
      const refuse = (status: number) => response.writeHead(status).end()
      // Nobody may wait for an answer to the end of a session.
      if (request.method === 'DELETE') return
      if (request.method !== 'POST') return refuse(405)
      const accepts = (type: string) => accept === '*/*' || accept.includes(type)
      if (!accepts('application/json') || !accepts('text/event-stream')) return refuse(406)
      if (method === 'initialize') {
        if (!isStateless) response.setHeader('Mcp-Session-Id', 'one')
        const { protocolVersion } = params
        return say({
          result: { protocolVersion, capabilities: { tools: {} }, serverInfo: { name: 'a', version: '1' } },
        })
      }
      if (!isStateless && session !== 'one') return refuse(400)
      if (!/^\d{4}-\d\d-\d\d$/.test(String(version))) return refuse(400)
      if (id === undefined) return refuse(202)
    }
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
  const [url, strictUrl, statelessUrl] = ['mcp', 'strict', 'stateless'].map(path => `${server.url}/${path}`)
  return { ...server, url, strictUrl, statelessUrl }
}
