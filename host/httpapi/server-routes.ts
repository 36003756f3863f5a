/** `/api/server`: list, install and remove model servers, and call their functions as tasks. */
import { Router } from 'express'
import { isRecord, recordOf } from '../../contract/data'
import { generateServerKey, type ServerRecord } from '../../contract/record'
import { log } from '../log'
import { setExtraEnv } from '../server/environment'
import { changeRecord, removeRecord, saveRecord } from '../server/records'
import { errorToText, forgetServer, isStarted, stopServer } from '../server/registry'
import { listWorkflows } from '../server/workflows'
import { summarize } from './describe'
import { tellMainWindow } from './main-window'
import { readInstallPackage } from './model-package'
import { dataRoute, pollUntilDone, Refusal, required } from './reply'
import { readServerLog } from './server-log'
import * as servers from './servers'
import { submitCall, taskEnd } from './task'

/**
 * A failed stop is only logged, so installing and removing go on after it; a failure of isStarted
 * itself still ends the request.
 */
async function stop(record: ServerRecord) {
  const server = await servers.serverInfoOf(record)
  if (await isStarted(server))
    await stopServer(server).catch(error => log.error('httpserver.server.stop.error', errorToText(error)))
}

export const serverRoutes = Router()

serverRoutes.post(
  '/list',
  dataRoute(() => servers.usableServers().map(summarize)),
)

serverRoutes.post(
  '/call',
  dataRoute(async fields => {
    setExtraEnv(fields.env)
    const reference = required(fields, 'server')
    // "|1.0" is not empty and so passes required, but its name part is.
    if (reference.startsWith('|')) throw new Refusal('Missing server')
    const functionName = required(fields, 'function')
    const record = servers.resolveServerRecord(reference)
    const task = await submitCall(record, functionName, recordOf(fields.param))
    // Not awaited: the row is already stored, so the caller gets its id even when the window does
    // not take the message.
    void tellMainWindow('httpserver:submitTask', task, 'submitTask')
    return { taskId: task.taskId }
  }),
)

/** Holds the request for up to a minute; the client asks again while the answer is "pending". */
serverRoutes.post(
  '/query',
  dataRoute(async fields => {
    const taskId = required(fields, 'taskId')
    // The first probe runs at once, so a task that has ended is answered without delay; later ones
    // follow at intervals of 500 ms.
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
    if (!isRecord(fields.setting)) throw new Refusal('Missing setting object')
    // The reference is resolved first, so that a bare name becomes the full key of one record.
    // Setting speed to 2 on { speed: 1, tone: 'low' } answers both values, with speed changed.
    const changed = changeRecord(generateServerKey(servers.resolveServerRecord(reference)), { setting: fields.setting })
    void tellMainWindow('httpserver:serverReload', {}, 'serverSetting.reload')
    return changed?.setting
  }),
)

serverRoutes.post(
  '/workflows',
  dataRoute(async fields => {
    const record = servers.resolveServerRecord(required(fields, 'server'))
    if (record.config?.type !== 'comfyui') throw new Refusal('Server is not a ComfyUI model')
    const workflows = await listWorkflows(await servers.recordFolder(record))
    // The folder is a path on this machine and is left out of the answer.
    return { workflows: workflows.map(({ folder: _folder, ...workflow }) => workflow) }
  }),
)

serverRoutes.post(
  '/install',
  dataRoute(async fields => {
    // Read and checked before anything else is touched, so a refused package neither stops the
    // running server nor changes its record.
    const read = await readInstallPackage(required(fields, 'path'))
    const stored = servers.findServer(read.key)
    // What runs of the package as it was ends; what the user has set stays.
    if (stored) await stop(stored)
    // The later spread wins: a package default of speed 1 under a stored speed 2 gives 2, while a
    // setting new in the package is kept. On a first install nothing is stored and the package's
    // defaults stand.
    const record = { ...read, setting: { ...read.setting, ...stored?.setting } }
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
    // matchServers is used instead of resolveServerRecord because an unknown server is no failure
    // here; it answers removed: 0.
    const [record, ...others] = servers.matchServers(required(fields, 'server'))
    if (others.length) throw new Refusal(servers.severalVersions([record, ...others]))
    if (!record) return { removed: 0 }
    await stop(record)
    await forgetServer(await servers.serverInfoOf(record))
    // The record goes last, so if forgetting the server fails, it is still listed and the removal
    // can be repeated.
    const removed = removeRecord(generateServerKey(record))
    void tellMainWindow('httpserver:serverReload', {}, 'serverRemove.reload')
    return { removed }
  }),
)
