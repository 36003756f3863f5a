/** The groups of routes, in the order in which a request meets them. */
import { Router } from 'express'
import { modelRoutes } from './model-routes'
import { serverRoutes } from './server-routes'

export const apiRouter = Router().use('/api/server', serverRoutes).use('/api/model', modelRoutes)
