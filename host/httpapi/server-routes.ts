/** `/api/server`: list, install and remove model servers, and call their functions as tasks. */
import { Router } from 'express'
import { callPage } from '../event'
import { log } from '../log'
import { setExtraEnv } from '../server/environment'
import { removeRecord, saveRecord } from '../server/records'
import { stopServer } from '../server/registry'
import { listWorkflows, readInstallPackage } from './model-package'
import { dataRoute, fieldsOf, isFields, pollUntilDone, Refusal, required } from './reply'
import { readServerLog } from './server-log'
import * as servers from './servers'
import { submitCall, taskEnd } from './task'

/** Hands over to the main window. Nobody waits: without its page the window catches up when it starts. */
async function tellMainWindow(type: string, data: object, label: string) {
  const { code, msg } = await callPage('main', type, data)
  if (code) log.error(`httpserver.${label}.error`, msg)
}

export const serverRoutes = Router()

serverRoutes.post(
  '/list',
  dataRoute(() => servers.usableServers().map(servers.summarize)),
)

serverRoutes.post(
  '/call',
  dataRoute(async fields => {
    setExtraEnv(fields.env)
    const reference = required(fields, 'server')
    if (reference.startsWith('|')) throw new Refusal('Missing server')
    const functionName = required(fields, 'function')
    const record = servers.resolveServerRecord(reference)
    const task = await submitCall(record, functionName, fieldsOf(fields.param))
    void tellMainWindow('httpserver:submitTask', task, 'submitTask')
    return { taskId: task.taskId }
  }),
)

/** Holds the request for up to a minute; the client asks again while the answer is "pending". */
serverRoutes.post(
  '/query',
  dataRoute(async fields => {
    const taskId = required(fields, 'taskId')
    const { result } = await pollUntilDone(() => taskEnd(taskId), 60_000, 500)
    return result ?? { status: 'pending' }
  }),
)

serverRoutes.post(
  '/log',
  dataRoute(fields => readServerLog(servers.resolveServerRecord(required(fields, 'server')))),
)

serverRoutes.post(
  '/setting',
  dataRoute(fields => {
    const reference = required(fields, 'server')
    if (!isFields(fields.setting)) throw new Refusal('Missing setting object')
    const record = servers.resolveServerRecord(reference)
    const setting = { ...record.setting, ...fields.setting }
    saveRecord({ ...record, setting })
    void tellMainWindow('httpserver:serverReload', {}, 'serverSetting.reload')
    return setting
  }),
)

serverRoutes.post(
  '/workflows',
  dataRoute(async fields => {
    const record = servers.resolveServerRecord(required(fields, 'server'))
    if (record.config?.type !== 'comfyui') throw new Refusal('Server is not a ComfyUI model')
    return { workflows: await listWorkflows(await servers.recordFolder(record)) }
  }),
)

serverRoutes.post(
  '/install',
  dataRoute(async fields => {
    const record = await readInstallPackage(required(fields, 'path'))
    saveRecord(record)
    const { name, version, localPath } = record
    log.info('httpserver.serverInstall', { name, version, localPath })
    void tellMainWindow('httpserver:serverReload', {}, 'serverInstall.reload')
    return record
  }),
)

serverRoutes.post(
  '/remove',
  dataRoute(async fields => {
    const [record, ...others] = servers.matchServers(required(fields, 'server'))
    if (others.length) throw new Refusal(servers.severalVersions([record, ...others]))
    if (!record) return { removed: 0 }
    await servers
      .serverInfoOf(record)
      .then(stopServer)
      .catch(error => log.error('httpserver.serverRemove.stop.error', error))
    const removed = removeRecord(servers.idOf(record))
    void tellMainWindow('httpserver:serverReload', {}, 'serverRemove.reload')
    return { removed }
  }),
)
