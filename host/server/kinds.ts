/** The kinds of model servers: how each is told, and what makes its module. */
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Fault } from '../../contract/fault'
import { readPackageConfig, type ModelPackageConfig } from '../../contract/model-package'
import type { ServerInfo } from '../../contract/record'
import { file } from '../services'
import { loadGradio } from './api'
import { createCloud } from './cloud'
import { createComfyUI } from './comfyui'
import { createLiveServer } from './live'
import type { ServerLink, ServerOperations } from './module'
import { createRemoteServer } from './remote'
import { createApiServer } from './speech'
import { createZiruVizuva } from './ziruVizuva'

interface Listening {
  /** Its program listens on a port that is chosen at the start. */
  takesPort?: boolean
}
interface Service extends Listening {
  fits(server: ServerInfo): boolean
  make(link: ServerLink): ServerOperations
}
interface Package extends Listening {
  fits(config: ModelPackageConfig): boolean
  make(link: ServerLink, config: ModelPackageConfig): ServerOperations
}

/** Servers that need no look at their files. The first that fits makes the module. */
const services: Service[] = [
  { fits: ({ name }) => name.startsWith('Cloud'), make: createCloud },
  { fits: ({ name }) => name === 'server-live', make: createLiveServer, takesPort: true },
  { fits: ({ type }) => type === 'remote', make: createRemoteServer },
  { fits: ({ type }) => type === 'api', make: createApiServer },
]

/** Folders on disk, by their `config.json`. A `server.js` beside it goes first. */
const packages: Package[] = [
  { fits: ({ type }) => type === 'comfyui', make: createComfyUI, takesPort: true },
  { fits: ({ entry }) => entry === '__ZiruVizuva__', make: createZiruVizuva },
]

interface Kind extends Listening {
  type: 'buildIn' | 'custom'
  make(link: ServerLink): ServerOperations | Promise<ServerOperations>
}

const scriptOf = (folder: string) => join(folder, 'server.js')
const configOf = (folder: string) => join(folder, 'config.json')

/** Finds out what a server is without running any of its code. */
export async function recognise(server: ServerInfo): Promise<Kind> {
  const service = services.find(({ fits }) => fits(server))
  if (service) return { ...service, type: 'buildIn' }
  const { localPath } = server
  const script = scriptOf(localPath)
  if (!(await file.exists(script))) return recognisePackage(localPath)
  return {
    type: 'custom',
    takesPort: true,
    async make(link) {
      await loadGradio()
      return (await load(script)) ?? (await recognisePackage(localPath)).make(link)
    },
  }
}

async function recognisePackage(folder: string): Promise<Kind> {
  const path = configOf(folder)
  const text = await file.read(path)
  if (text === null) throw new Fault(`ServerFileNotFound : ${scriptOf(folder)}`)
  const config = parse(text, path)
  const found = packages.find(({ fits }) => fits(config))
  if (!found) throw new Fault(`ServerEntryNotFound : ${config.entry}`)
  return { ...found, type: 'custom', make: link => found.make(link, config) }
}

function parse(text: string, path: string): ModelPackageConfig {
  try {
    return readPackageConfig(text)
  } catch {
    throw new Fault(`ConfigParseError : ${path}`)
  }
}

/** Node.js keeps what it has loaded, so a changed script needs an address of its own. */
async function load(script: string): Promise<ServerOperations | undefined> {
  delete createRequire(script).cache[script]
  const address = `${pathToFileURL(script).href}?${await changeTime(script)}`
  return (await import(/* @vite-ignore */ address)).default
}

const changeTime = async (path: string) => ((await file.exists(path)) ? (await file.stat(path)).lastModified : 0)

/** Differs once the files that the module was made from have changed. Empty for a module that comes from none. */
export async function packageStamp(server: ServerInfo): Promise<string> {
  if (services.some(({ fits }) => fits(server))) return ''
  return String(await Promise.all([scriptOf, configOf].map(of => changeTime(of(server.localPath)))))
}
