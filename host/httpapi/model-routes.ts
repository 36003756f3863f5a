/** `/api/model`: what the installed models can do. */
import { Router } from 'express'
import { dataRoute, required } from './reply'
import { describe, resolveServerRecord, summarize, usableServers } from './servers'

export const modelRoutes = Router()

modelRoutes.post(
  '/list',
  dataRoute(async () => (await usableServers()).map(summarize)),
)

modelRoutes.post(
  '/info',
  dataRoute(async fields => describe(await resolveServerRecord(required(fields, 'server')))),
)
