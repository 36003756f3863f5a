/** `/api/tools`: run any tool as a task, and answer it when it waits. `/api/server/query` tells how it goes. */
import { Router } from 'express'
import { recordOf, textOf } from '../../contract/data'
import { setExtraEnv } from '../server/environment'
import { tellMainWindow } from './main-window'
import { dataRoute, Refusal, required } from './reply'
import { insertTask } from './row'

export const toolRoutes = Router()

toolRoutes.post(
  '/submit',
  dataRoute(fields => {
    setExtraEnv(fields.env)
    const biz = required(fields, 'biz')
    const title = textOf(fields.title) || `${biz}-task`
    const taskId = insertTask({ biz, title, param: recordOf(fields.param), modelConfig: recordOf(fields.modelConfig) })
    void tellMainWindow('httpserver:submitTask', { biz, taskId }, 'submitTask')
    return { taskId }
  }),
)

toolRoutes.post(
  '/continue',
  dataRoute(async ({ taskId, stage, data, env }) => {
    setExtraEnv(env)
    if (!taskId || !stage) throw new Refusal('Missing taskId or stage')
    const answer = { taskId: String(taskId), stage: String(stage), data: recordOf(data) }
    const refusal = await tellMainWindow('httpserver:continueTask', answer, 'continueTask')
    if (refusal) throw new Refusal(refusal, 200)
    return { taskId }
  }),
)
