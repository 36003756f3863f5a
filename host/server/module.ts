/** What the host asks of every model server's module. A package may bring a module of its own, `server.js`. */
import { AsyncLocalStorage } from 'node:async_hooks'
import { recordOf } from '../../contract/data'
import type {
  ServerConfigResult,
  ServerEventType,
  ServerFunctionData,
  ServerFunctionResult,
  ServerInfo,
} from '../../contract/record'
import { sendChannel } from '../event'
import type { ServerApi } from './api'
import { defaultsOf, type ModelFunctionName } from './functions'
import { appendRunLog } from './run-log'

export interface CallOption {
  /** Seconds. */
  timeout?: number
  taskIdResultKey?: string
}

type ModelMethod = (data: ServerFunctionData, option?: CallOption) => Promise<ServerFunctionResult>
export type ModelMethods = Record<ModelFunctionName, ModelMethod>

/** What a module does itself. */
export interface ServerOperations extends Partial<ModelMethods> {
  /** Ends in "/"; only modules that talk to an HTTP endpoint have one. */
  url?: string
  /** Awaited once, before the module's first use. */
  init?(): unknown
  start?(): unknown
  /** Whether the server can take calls. */
  ping?(): boolean | Promise<boolean>
  stop?(): unknown
  cancel?(): unknown
  /** Ends what stays loaded for the next call, when there will be none. */
  release?(): unknown
  config?(): ServerConfigResult | Promise<ServerConfigResult>
  [more: string]: any
}

/** What the host gives to each module. */
export interface ServerLink {
  /** The server as the running model call was given it; outside of a call, as the latest caller gave it. */
  readonly ServerInfo: ServerInfo
  /** Tells the page that follows the server. */
  send(type: ServerEventType, data: unknown): void
  /** Writes to the log file of the server's run. */
  sendLog(text: string): void
}

export interface ServerModule extends ServerOperations, ServerLink {
  ServerApi: typeof ServerApi
  type: 'buildIn' | 'custom'
}

/** `latest` follows every caller, while a model call keeps the channel and the log file that it began with. */
export function createLink(server: ServerInfo, { takesPort }: { takesPort?: boolean }) {
  const caller = new AsyncLocalStorage<ServerInfo>()
  const state = {
    latest: server,
    /** The server as it was started, until it ends. */
    started: null as ServerInfo | null,
  }
  /** What the user has not set has the value that he would see there. */
  function withDefaults(info: ServerInfo): ServerInfo {
    const defaults = defaultsOf(recordOf(info.config).settings)
    // Of ports the first free one is taken instead: others may have the same default.
    if (takesPort) delete defaults.port
    // A number that was cleared is stored as null.
    const chosen = Object.entries(info.setting ?? {}).filter(([, value]) => value !== null)
    return { ...info, setting: { ...defaults, ...Object.fromEntries(chosen) } }
  }
  const link: ServerLink = {
    get ServerInfo() {
      return withDefaults(caller.getStore() ?? state.latest)
    },
    send(type, data) {
      if (type === 'success' || type === 'error') state.started = null
      sendChannel(link.ServerInfo.eventChannelName, { type, data })
    },
    sendLog(text) {
      const { logFile } = link.ServerInfo
      if (logFile) appendRunLog(logFile, text)
    },
  }
  return { link, state, caller }
}
