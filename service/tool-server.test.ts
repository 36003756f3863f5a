import type { ServerResponse } from 'node:http'
import { expect, test } from 'vitest'
import { serve } from '../test/serve'
import { openToolServer } from './tool-server'

test('an older server, which gives all answers over one connection, is understood, and the connection ended', async () => {
  let answers: ServerResponse
  const { url, stop } = await serve(async (request, response) => {
    if (request.method === 'GET') {
      answers = response.writeHead(200, { 'Content-Type': 'text/event-stream' })
      return void answers.write('event: endpoint\ndata: /messages\n\n')
    }
    if (request.url !== '/messages') return void response.writeHead(405).end()
    const { id, method, params } = JSON.parse((await request.toArray()).join(''))
    response.writeHead(202).end()
    const hello = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'a', version: '1' } }
    const result = method === 'initialize' ? hello : { tools: [{ name: 'draw', inputSchema: { type: 'object' } }] }
    if (id !== undefined) answers.write(`data: ${JSON.stringify({ jsonrpc: '2.0', id, result })}\n\n`)
  })
  const server = await openToolServer(url)
  expect(await server.listTools()).toMatchObject([{ name: 'draw' }])
  await server.close()
  await expect.poll(() => answers.destroyed).toBe(true)
  stop()
})

test('a server that is gone in the middle of its answer is awaited no longer', async () => {
  const { url, stop } = await serve(async (request, response) => {
    const { id, method, params } = JSON.parse((await request.toArray()).join('') || '{}')
    if (id === undefined) return void response.writeHead(request.method === 'POST' ? 202 : 405).end()
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    const result = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'a', version: '1' } }
    if (method === 'initialize') return void response.end(`data: ${JSON.stringify({ jsonrpc: '2.0', id, result })}\n\n`)
    response.write(': still at work\n\n', () => response.destroy())
  })
  const server = await openToolServer(url)
  await expect(server.callTool('draw', {})).rejects.toThrow('other side closed')
  await server.close()
  stop()
})
