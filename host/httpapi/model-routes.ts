/** `/api/model`: what the installed models can do. */
import { Router } from 'express'
import { describe, summarize } from './describe'
import { dataRoute, required } from './reply'
import { resolveServerRecord, usableServers } from './servers'

export const modelRoutes = Router()

modelRoutes.post(
  '/list',
  dataRoute(() => usableServers().map(summarize)),
)

// The server may be given as name|version or by name alone; a name with several installed versions
// is refused rather than guessed.
modelRoutes.post(
  '/info',
  dataRoute(fields => describe(resolveServerRecord(required(fields, 'server')))),
)
