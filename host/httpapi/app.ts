/** What the HTTP API answers: the documentation and a proof to everybody, all else to who knows the token. */
import { createHash, timingSafeEqual } from 'node:crypto'
import express, { type ErrorRequestHandler, type Request } from 'express'
import { documentationPage } from './documentation'
import { prove } from './proof'
import { sendReply } from './reply'
import { apiRouter } from './router'
import { readLanEnabled } from './settings'

/** How long the sender of a request may pause before it has ended, in milliseconds. */
const sendingPause = 120_000

export function createHttpApiApp(port: number, token: string) {
  const app = express()
  app.use((request, _response, next) => {
    request.setTimeout(sendingPause, () => request.complete || request.destroy())
    next()
  })
  app.use(express.json())
  app.use((request, response, next) => {
    response.set({
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Allow-Methods': 'POST, GET, OPTIONS',
      'Access-Control-Allow-Headers': 'Content-Type, Authorization',
    })
    if (request.method === 'OPTIONS') response.status(200).end()
    else next()
  })
  app.get('/doc', (request, response) => void response.send(documentationPage(request, port, readLanEnabled())))
  app.get('/proof', prove)
  app.use((request, response, next) => {
    if (isToken(offeredToken(request), token)) next()
    else sendReply(response, 401, { code: -1, msg: 'Unauthorized' })
  })
  app.use(apiRouter)
  app.use((_request, response) => sendReply(response, 404, { code: -1, msg: 'Not found' }))
  app.use(refuseRequest)
  return app
}

function offeredToken({ headers, headersDistinct }: Request): string {
  const bearer = headers.authorization?.match(/^Bearer (.*)$/)?.[1]
  return bearer || headersDistinct['api-token']?.[0] || headersDistinct['x-api-token']?.[0] || ''
}

/** Takes the same time whatever both have in common, so that nobody can guess a token piece by piece. */
function isToken(offered: string, token: string) {
  const digest = (text: string, encoding: 'latin1' | 'utf8') => createHash('sha256').update(text, encoding).digest()
  // A header's text is its bytes; the user may have chosen a word in any script.
  return timingSafeEqual(digest(offered, 'latin1'), digest(token, 'utf8'))
}

const refusals: Record<number, string> = {
  413: 'JSON can have 100 kB at most. Upload larger files to /api/upload, as multipart/form-data',
  500: 'Internal error',
}

/** What express itself could not read: a body that is too large or no JSON. */
const refuseRequest: ErrorRequestHandler = (error, _request, response, _next) => {
  const status = error.status >= 400 && error.status < 500 ? error.status : 500
  sendReply(response, status, { code: -1, msg: refusals[status] ?? error.message })
}
