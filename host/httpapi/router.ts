/** The groups of routes, in the order in which a request meets them. */
import { Router } from 'express'
import { liveRoutes } from './live-routes'
import { modelRoutes } from './model-routes'
import { serverRoutes } from './server-routes'
import { toolRoutes } from './tool-routes'
import { uploadRoutes } from './upload-routes'
import { workflowRoutes } from './workflow-routes'

export const apiRouter = Router()
  .use('/api/server', serverRoutes)
  .use('/api/model', modelRoutes)
  .use('/api/workflow', workflowRoutes)
  .use('/api/tools', toolRoutes)
  .use('/api/upload', uploadRoutes)
  .use('/api/live', liveRoutes)
