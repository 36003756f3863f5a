/** The live module of every model server: found or made at the server's first use, then kept. */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Fault, faultText } from '../../contract/fault'
import type { ServerFunctionData, ServerInfo } from '../../contract/record'
import { log } from '../log'
import { file } from '../services'
import { loadGradio, ServerApi } from './api'
import { createLink, type CallOption, type ServerLink, type ServerModule, type ServerOperations } from './module'
import type { ModelPackageConfig } from './module'
import { createZiruVizuva } from './ziruVizuva'

interface Service {
  fits(server: ServerInfo): boolean
  make(link: ServerLink): ServerOperations
}
interface Package {
  fits(config: ModelPackageConfig): boolean
  make(config: ModelPackageConfig, link: ServerLink): ServerOperations
}

/** Servers that are no folder on disk. The first that fits makes the module. */
const services: Service[] = []

/** Folders on disk, by their `config.json`. A `server.js` beside it goes first. */
const packages: Package[] = [
  { fits: ({ entry, type }) => entry === '__ZiruVizuva__' && type !== 'comfyui', make: createZiruVizuva },
]

type Make = (link: ServerLink) => ServerOperations | Promise<ServerOperations>

/** Finds out what a server is without running any of its code. */
async function recognise(server: ServerInfo): Promise<Make> {
  const service = services.find(({ fits }) => fits(server))
  if (service) return service.make
  const script = join(server.localPath, 'server.js')
  if (!(await file.exists(script))) return recognisePackage(server.localPath)
  return async link => {
    await loadGradio()
    const { default: module } = await import(/* @vite-ignore */ pathToFileURL(script).href)
    return module ?? (await recognisePackage(server.localPath))(link)
  }
}

async function recognisePackage(folder: string): Promise<Make> {
  const path = join(folder, 'config.json')
  const text = await file.read(path)
  if (text === null) throw new Fault(`ServerFileNotFound : ${join(folder, 'server.js')}`)
  const config = parseConfig(text)
  if (!config) throw new Fault(`ConfigParseError : ${path}`)
  const found = packages.find(({ fits }) => fits(config))
  if (!found) throw new Fault(`ServerEntryNotFound : ${config.entry}`)
  return link => found.make(config, link)
}

function parseConfig(text: string): ModelPackageConfig | null {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

interface Hosted extends ReturnType<typeof createLink> {
  module: ServerModule
}

/** By the server's folder. */
const hosted = new Map<string, Promise<Hosted>>()

async function host(server: ServerInfo): Promise<Hosted> {
  const { localPath } = server
  const making = hosted.get(localPath) ?? make(server)
  hosted.set(localPath, making)
  try {
    const found = await making
    found.state.latest = server
    return found
  } catch (thrown) {
    if (hosted.get(localPath) === making) hosted.delete(localPath)
    log.error('mapi.server.getModule.error', errorToText(thrown))
    throw new Fault(faultText(thrown))
  }
}

async function make(server: ServerInfo): Promise<Hosted> {
  const tie = createLink(server)
  const operations = await (await recognise(server))(tie.link)
  const type = services.some(({ fits }) => fits(server)) ? 'buildIn' : 'custom'
  Object.defineProperties(operations, Object.getOwnPropertyDescriptors(tie.link))
  const module = Object.assign(operations, { ServerApi, type }) as ServerModule
  await module.init?.()
  return { ...tie, module }
}

export const isSupported = (server: ServerInfo) =>
  recognise(server).then(
    () => true,
    () => false,
  )

/** Outside of a model call the module reports to whoever asked for it last. */
export const getModule = async (server: ServerInfo) => (await host(server)).module

/** Calls a function of the server; its failures are thrown. */
export async function callFunction(
  server: ServerInfo,
  method: string,
  data: Partial<ServerFunctionData>,
  option: CallOption = {},
) {
  const { module, call } = await host(server)
  if (typeof module[method] !== 'function') throw new Fault(`MethodNotFound: ${method}`)
  return call.run(server, () => module[method](data, option))
}

/** Forgets the server's module: its files are read again at the next use. What it runs goes on. */
export const forgetServer = (server: ServerInfo) => void hosted.delete(server.localPath)

export async function stopServer(server: ServerInfo) {
  if (!hosted.has(server.localPath)) return
  try {
    await (await getModule(server)).stop?.()
  } finally {
    forgetServer(server)
  }
}

/** For the end of the application: every module gets the chance to end what it has started itself. */
export async function stopAll() {
  await Promise.allSettled([...hosted.values()].map(async found => (await found).module.stop?.()))
}

/** The text for the log; callers get the message alone. */
export const errorToText = (thrown: unknown) =>
  thrown instanceof Error ? `${thrown.message}\n${thrown.stack}` : String(thrown)

let runningServerCount = 0

/** Local servers that the user has started, as the page counts them. While there are any, the application stays. */
export const getRunningServerCount = () => runningServerCount
export const setRunningServerCount = (count: number) => void (runningServerCount = count)
/** A page that begins anew counts anew. */
export const resetRunningServerCount = () => setRunningServerCount(0)
