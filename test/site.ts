/** For tests: the maker's site with its cloud, and the storage services that it uses. */
import { createHash } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { serve } from './serve'

export type Answer = (body: any, request: IncomingMessage, response: ServerResponse) => unknown

export async function startSite() {
  /** The paths that were asked, with what came; files by the name they got. */
  const asked: [path: string, body: any][] = []
  const files: Record<string, string> = {}
  const answers: Record<string, Answer> = {}
  const server = await serve(async (request, response) => {
    const { pathname } = new URL(request.url!, 'http://site')
    const text = Buffer.concat(await request.toArray()).toString()
    const answer = answers[pathname]
    if (!answer) return store(request, response, text)
    const body = text && JSON.parse(text)
    asked.push([pathname, body])
    const given = await answer(body, request, response)
    if (response.writableEnded || given === undefined) return
    if (typeof given === 'string') response.setHeader('Content-Type', 'text/html; charset=utf-8').end(given)
    else response.end(JSON.stringify({ code: 0, msg: 'ok', data: given, ...('code' in (given as object) && given) }))
  })

  /** As little of the three storage services as their clients need for a small file. */
  function store(request: IncomingMessage, response: ServerResponse, text: string) {
    const { pathname } = new URL(request.url!, 'http://site')
    const md5 = createHash('md5').update(text).digest('hex')
    const [, kodoKey, part] = /^\/buckets\/.*?\/objects\/(.*?)\/uploads(?:\/\w+(\/\d+)?)?$/.exec(pathname) ?? []
    if (!kodoKey) {
      response.setHeader('ETag', `"${md5}"`).setHeader('Content-Type', 'application/xml')
      if (request.method === 'PUT') files[decodeURIComponent(pathname.split('/').at(-1)!)] = text
      if (request.method === 'PUT') return response.end()
      const step = request.method === 'GET' ? 'List' : request.url!.includes('?uploads') ? 'Initiate' : 'Complete'
      const name = `${step}MultipartUpload${step === 'List' ? 's' : ''}Result`
      return response.end(`<${name}><UploadId>u</UploadId><ETag>e</ETag></${name}>`)
    }
    const key = Buffer.from(kodoKey, 'base64url').toString()
    if (part) files[key] = text
    response.setHeader('Content-Type', 'application/json')
    response.end(JSON.stringify({ uploadId: 'u', etag: md5, md5, key }))
  }

  return { ...server, asked, files, answers }
}
