/** For tests: a model server on another machine, which keeps what it is sent and answers as the test wants. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { serve } from './serve'

export type Answer = (body: any, response: ServerResponse) => unknown

const base64 = (text: string) => Buffer.from(text).toString('base64')
export const marker = (id: string, result: object) => `VelmoraRunResult[${id}][${base64(JSON.stringify(result))}]\n`

const bodyOf = async (request: IncomingMessage) => {
  const text = Buffer.concat(await request.toArray()).toString()
  const type = request.headers['content-type'] ?? ''
  if (!type.startsWith('multipart/')) return text && JSON.parse(text)
  const [, name, content] = /filename="(.*?)"[^]*?\r\n\r\n([^]*)\r\n--/.exec(text)!
  return { name, content }
}

export async function startRemote(config: object = {}) {
  const asked: string[] = []
  const files: { name: string; content: string }[] = []
  /** What the last task's file holds. */
  const task = () => JSON.parse(files.findLast(({ name }) => name.endsWith('.json'))!.content)
  const data = { name: 'rack', version: '1.0.0', title: 'Rack', functions: ['soundTts'], ...config }
  const answers: Record<string, Answer> = {
    config: () => data,
    upload: file => ({ file: `/stored/${files.push(file)}` }),
    submit: () => ({ token: 't' }),
    query: () => ({ status: 'success', logs: base64(marker(task().id, { url: 'out/a.wav' })) }),
    cancel: () => ({}),
  }
  const server = await serve(async (request, response) => {
    const name = request.url!.slice(1)
    asked.push(name)
    const answer = answers[name]
    if (!answer) return void response.end(`file ${name}`)
    const given = await answer(await bodyOf(request), response)
    if (given !== undefined) response.end(typeof given === 'string' ? given : JSON.stringify({ code: 0, data: given }))
  })
  return {
    ...server,
    asked,
    files,
    task,
    answers,
    say: (status: string, text = '') => ({ status, logs: base64(text) }),
  }
}
