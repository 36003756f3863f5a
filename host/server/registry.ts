/** The live module of every model server: found or made at the server's first use, then kept. */
import { isAbsolute } from 'node:path'
import { Fault, faultText } from '../../contract/fault'
import { generateServerKey, type ServerFunctionData, type ServerInfo } from '../../contract/record'
import { mainTranslate } from '../lang'
import { log } from '../log'
import { file } from '../services'
import { ServerApi } from './api'
import { modelFunctions, type ModelFunctionName } from './functions'
import { packageStamp, recognise } from './kinds'
import { keepAnswer, takeMissed } from './missed'
import { createLink, type CallOption, type ServerModule } from './module'
import { sleep } from './request'

interface Hosted extends ReturnType<typeof createLink> {
  module: ServerModule
  stamp: string
  /** Model calls in progress. */
  calls: Call[]
  /** Its server was deleted. It goes on for the calls in progress, and for that server if it is added again meanwhile. */
  isForgotten?: boolean
}

interface Call {
  /** What it is to do, as long as nobody has cancelled it. */
  wish: string
  /** Of who asked last. */
  channel: string
  answer: Promise<any>
}

/** By the server's folder. */
const hosted = new Map<string, Promise<Hosted>>()

async function host(server: ServerInfo): Promise<Hosted> {
  const { localPath } = server
  const making = renew(server, hosted.get(localPath))
  hosted.set(localPath, making)
  try {
    const found = await making
    // Outside programs listen to no channel: their calls leave that of the page.
    if (server.eventChannelName || !found.state.latest.eventChannelName) found.state.latest = server
    return found
  } catch (thrown) {
    if (hosted.get(localPath) === making) hosted.delete(localPath)
    log.error('mapi.server.getModule.error', errorToText(thrown))
    throw new Fault(faultText(thrown))
  }
}

/** A package that has changed on disk gets a new module as soon as it does nothing. */
async function renew(server: ServerInfo, known?: Promise<Hosted>): Promise<Hosted> {
  const found = await known
  if (!found) return make(server)
  if (found.calls.length || found.state.started || found.stamp === (await packageStamp(server))) return found
  if (found.module.release) await found.module.release()
  else if (await lives(found)) return found
  return make(server)
}

async function make(server: ServerInfo): Promise<Hosted> {
  const stamp = await packageStamp(server)
  const kind = await recognise(server)
  const tie = createLink(server, kind)
  const operations = await kind.make(tie.link)
  Object.defineProperties(operations, Object.getOwnPropertyDescriptors(tie.link))
  const module = Object.assign(operations, { ServerApi, type: kind.type }) as ServerModule
  await module.init?.()
  return { ...tie, module, stamp, calls: [] }
}

const lives = async ({ module }: Hosted) => {
  try {
    return Boolean(await module.ping?.())
  } catch {
    return false
  }
}

export const isSupported = (server: ServerInfo) =>
  recognise(server).then(
    () => true,
    () => false,
  )

/** Outside of a model call the module reports to whoever asked for it last. */
export const getModule = async (server: ServerInfo) => (await host(server)).module

/**
 * Calls a function of the server; its failures are thrown. A page that has crashed and loaded anew asks once more for
 * what its tasks need: what is in progress, or was done while it loaded, is not begun again for that.
 */
export async function callFunction(
  server: ServerInfo,
  method: string,
  data: Partial<ServerFunctionData>,
  option: CallOption = {},
) {
  const found = await host(server)
  const { module, calls, caller } = found
  const channel = server.eventChannelName
  if (typeof module[method] !== 'function') throw new Fault(`MethodNotFound: ${method}`)
  const wish = Object.hasOwn(modelFunctions, method) ? JSON.stringify([method, { ...data, result: null }]) : ''
  const same = wish && calls.find(other => other.wish === wish)
  if (same) {
    same.channel = channel
    return same.answer
  }
  const missed = wish && takeMissed(server.localPath + wish, channel)
  if (missed) return missed

  async function work() {
    if (wish) await requireFiles(method as ModelFunctionName, data)
    const answer = await module[method](data, option)
    await refuseEmptyFile(answer?.data?.data?.url)
    if (own.wish) keepAnswer(server.localPath + wish, own.channel, answer)
    return answer
  }
  const own: Call = { wish, channel, answer: caller.run(server, work) }
  calls.push(own)
  found.isForgotten = false
  return own.answer.finally(() => {
    calls.splice(calls.indexOf(own), 1)
    if (found.isForgotten) forgetServer(server).catch(error => log.error('server.forget.error', errorToText(error)))
  })
}

/** Whoever asks for the same after this wants it done anew. */
export async function cancelCalls(server: ServerInfo) {
  const { module, calls } = await host(server)
  for (const call of calls) call.wish = ''
  await module.cancel?.()
}

/** What the user has deleted since is told before a model is paid. */
async function requireFiles(name: ModelFunctionName, data: Partial<ServerFunctionData>) {
  for (const path of modelFunctions[name].files.flatMap(field => data[field] ?? []))
    if (typeof path === 'string' && isAbsolute(path) && !(await file.exists(path)))
      throw new Fault(`FileNotFound: ${path}`)
}

async function refuseEmptyFile(url: unknown) {
  if (typeof url !== 'string' || !isAbsolute(url) || !(await file.exists(url))) return
  const { size, isDirectory } = await file.stat(url)
  if (!size && !isDirectory) throw new Fault(mainTranslate('error.runFailedCheckLog'))
}

export async function startServer(server: ServerInfo) {
  const found = await host(server)
  found.state.started = server
  try {
    await found.module.start?.()
  } catch (thrown) {
    found.state.started = null
    throw thrown
  }
}

/** Those that were started and have not ended. A module that never gets ready is none of them. */
export async function listStarted(): Promise<ServerInfo[]> {
  const readyByNow = (making: Promise<Hosted>) => Promise.race([making, sleep(1000).then(() => null)])
  const all = await Promise.allSettled([...hosted.values()].map(readyByNow))
  return all.flatMap(found => (found.status === 'fulfilled' && found.value?.state.started) || [])
}

export const isStarted = async (server: ServerInfo) =>
  (await listStarted()).some(started => generateServerKey(started) === generateServerKey(server))

/** Forgets the server's module, once it has done what it is doing: its files are read again at the next use. */
export async function forgetServer(server: ServerInfo) {
  const { localPath } = server
  // A module that is still being loaded has nothing to end.
  const found = await Promise.race([hosted.get(localPath), undefined]).catch(() => undefined)
  // Another version that lies in the same folder is at work with it.
  const user = found?.state.started ?? found?.state.latest
  if (user && generateServerKey(user) !== generateServerKey(server)) return
  if (found?.calls.length) return void (found.isForgotten = true)
  hosted.delete(localPath)
  await found?.module.release?.()
}

/** How long a server may take to end, and the pause between two looks, in milliseconds. */
const stopTime = 60_000
const stopPause = 100

/** Resolves once the server has ended: it says so, or no longer answers. */
export async function stopServer(server: ServerInfo) {
  const found = await hosted.get(server.localPath)
  if (!found) return
  await found.module.stop?.()
  const limit = Date.now() + stopTime
  while (found.state.started && (await lives(found))) {
    if (Date.now() > limit) throw new Fault('StatusError')
    await sleep(stopPause)
  }
  found.state.started = null
}

/** Milliseconds for a machine that may be out of reach to hear of the end. */
const longestCancel = 3000

/** For the end of the application: every module ends what it has started, here and on other machines. */
export async function stopAll() {
  async function end(making: Promise<Hosted>) {
    const { module, calls } = await making
    const works = [
      async () => calls.length && Promise.race([module.cancel?.(), sleep(longestCancel)]),
      async () => module.stop?.(),
    ]
    await Promise.allSettled(works.map(work => work()))
  }
  await Promise.allSettled([...hosted.values()].map(end))
}

/** The text for the log; callers get the message alone. */
export const errorToText = (thrown: unknown) =>
  thrown instanceof Error ? `${thrown.message}\n${thrown.stack}` : String(thrown)
