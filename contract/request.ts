/**
 * Every request that a page can send to the host, by the channel's name. A group that the host answers incompletely,
 * or a name that a page misspells, does not compile.
 */
import type { CallPageOption, MessageType } from './message'
import type {
  GpuInfo,
  HttpApiStatus,
  Result,
  ServerConfigResult,
  ServerFunctionData,
  ServerInfo,
  ServerRecord,
  UserRecord,
} from './record'
import type { Settings } from './setting'
import type { ApiVoiceConfig } from './speech-vendor'
import type { OpenOption } from './window'

export interface ConfigRequests {
  'config:all'(): Partial<Settings>
  /** Answers the stored value; an absent key is stored with the fallback first. */
  'config:get'(key: keyof Settings, fallback: unknown): any
  'config:set'(key: keyof Settings, value: unknown): void
  /** The environment map lives in memory only. */
  'config:allEnv'(): Record<string, any>
  'config:getEnv'(key: string, fallback: unknown): any
  'config:setEnv'(key: string, value: unknown): void
}

export interface StorageRequests {
  'storage:all'(name: string): any
  /** Answers the member; an absent one is stored with the fallback first. */
  'storage:get'(name: string, key: string, fallback: unknown): any
  'storage:set'(name: string, key: string, value: unknown): void
  /** Answers the document, or an empty object whatever the fallback is. */
  'storage:read'(name: string, fallback: unknown): any
  'storage:write'(name: string, value: unknown): void
}

/** Keys of the user for services. They stand in no document and no log. */
export interface SecretRequests {
  /** By name. Fails while they are locked. */
  'secret:all'(kind: string): Record<string, string>
  /** Answers once it can be read again. An empty value removes it. */
  'secret:set'(kind: string, name: string, value: string): void
}

export interface LogRequests {
  'log:info'(label: string, data: unknown): void
  'log:error'(label: string, data: unknown): void
  'log:appInfo'(name: string, label: string, data: unknown): void
  'log:appError'(name: string, label: string, data: unknown): void
}

export interface EventRequests {
  'event:send'(target: string, type: MessageType, data: any): void
  'event:callPage'(target: string, type: string, data: unknown, option?: CallPageOption): Result
  'event:channelSend'(channel: string, data: unknown): void
}

export type SqlValue = string | number | null

export interface DbRequests {
  'db:execute'(sql: string, params: SqlValue[]): void
  /** Answers the new row's id. */
  'db:insert'(sql: string, params: SqlValue[]): number
  'db:first'(sql: string, params: SqlValue[]): Record<string, any> | undefined
  'db:select'(sql: string, params: SqlValue[]): Record<string, any>[]
  /** Answers how many rows changed; `db:delete` too. */
  'db:update'(sql: string, params: SqlValue[]): number
  'db:delete'(sql: string, params: SqlValue[]): number
  /** Whether any row names the file, leaving out one row of one table. */
  'db:isFileReferenced'(path: string, exceptTable: string, exceptId: number): boolean
  /** The hub is about to make the file. */
  'db:listMade'(path: string): void
  /** Deletes those of the files that we have made and no row names. */
  'db:removeUnnamedFiles'(paths: string[]): void
}

export interface ToastOption {
  status?: 'success' | 'error' | 'info' | 'loading'
  /** Milliseconds; 0 takes as long as reading the message does. */
  duration?: number
}

export interface LoadingOption {
  percentAuto?: boolean
  percentTotalSeconds?: number
  timeout?: number
}

export interface SetupItem {
  name: 'accessibility' | 'screen'
  title: string
  status: 'success' | 'fail'
  desc: string
  steps: { title: string; image: string }[]
}

export interface AppRequests {
  'app:quit'(): void
  'app:restart'(): void
  /** Opens an http, https or mailto address; others are refused. */
  'app:openExternal'(address: string): void
  'app:openPath'(path: string): void
  'app:showItemInFolder'(path: string): void
  /** Address of the script that runs first in every page of the web within our windows. */
  'app:getPreload'(): string
  'app:getClipboardText'(): string
  'app:setClipboardText'(text: string): void
  /** A PNG as data address, or the empty text. */
  'app:getClipboardImage'(): string
  'app:setClipboardImage'(image: string): void
  'app:isDarkMode'(): boolean
  'app:toast'(message: string, option?: ToastOption): void
  'app:loading'(message: string, option?: LoadingOption): void
  'app:setupList'(): SetupItem[]
  'app:setupOpen'(name: string): void
  'app:setupIsOk'(): boolean
  'app:getBuildInfo'(): { buildId: string }
  'app:collect'(option?: unknown): Record<string, string | null>
  'app:setAutoLaunch'(enable: boolean, option?: unknown): void
  'app:getAutoLaunch'(option?: unknown): boolean
}

/** The window's name is "main" or a page window's name; a name without a window does nothing. */
export interface WindowRequests {
  'window:min'(name: string): void
  'window:max'(name: string): void
  'window:setSize'(
    name: string,
    width: number,
    height: number,
    option?: { includeMinimumSize?: boolean; center?: boolean },
  ): void
  'window:close'(name: string): void
  'window:open'(name: string, option?: OpenOption): void
  'window:hide'(name: string): void
  /**
   * Follows the pointer while the user drags a page's title area. The grip is where the mouse holds the window, from its
   * upper left.
   */
  'window:move'(name: string, grip: { mouseX: number; mouseY: number }): void
}

export interface ViewOption {
  /** A page of the web. */
  address: string
  /** What it calls counts on other servers, too, and not only while it stays on that of its address. */
  callsAnywhere?: boolean
  /** What it takes us for, in place of our own name. */
  userAgent?: string
  /** Pages of one name share their sign-ins. */
  storage: string
  /** How far it stands from the edges of the window. */
  inset: { left: number; top: number; right: number; bottom: number }
  /** The page channel that takes a `ViewEvent`. */
  channel: string
}

export type ViewEvent =
  | { type: 'ready' | 'failed'; address: string }
  | { type: 'called'; operation: string; args: unknown[] }
  | { type: 'closed' }

export interface ViewHole {
  x: number
  y: number
  width: number
  height: number
}

/** Pages of the web within a window: only the window that has opened one can turn to it. */
export interface ViewRequests {
  'view:open'(option: ViewOption): number
  'view:load'(id: number, address?: string): void
  'view:run'(id: number, script: string): void
  /** It is covered at first. Holes let parts of our own page through. */
  'view:cover'(id: number, covered: boolean, holes: ViewHole[]): void
  /** Opens its developer tools, or closes them. */
  'view:inspect'(id: number): void
  'view:close'(id: number): void
}

export interface DialogOption {
  title?: string
  defaultPath?: string
  filters?: { name: string; extensions: string[] }[]
  properties?: string[]
}

/** Null when the user cancels. */
export interface FileRequests {
  /** A list when `properties` holds "multiSelections". */
  'file:openFile'(option: DialogOption): string | string[] | null
  'file:openDirectory'(option: DialogOption): string | null
  'file:openSave'(option: DialogOption): string | null
}

export interface WorkflowRequests {
  'workflow:dispatch'(workflowLogId: string, params: unknown): { code: number }
  'workflow:cancel'(workflowLogId: string): { code: number }
}

export interface UserRequests {
  /** Opens the account's window; its page hands `readyParam` on to the page of the cloud. */
  'user:open'(option?: { readyParam?: Record<string, unknown> }): void
  'user:get'(): UserRecord
  'user:refresh'(): void
  'user:save'(data: unknown): void
  'user:getApiToken'(): string
  /** Opens the window in which an order of the account is paid. */
  'user:pay'(order: string): void
  'user:getWebEnterUrl'(address: string): string
  'user:openWebUrl'(address: string): void
  'user:apiPost'(api: string, data: unknown, option?: { throwException?: boolean }): Result
}

/** One step of paying: the code that a phone reads, or how far the payment has come. */
export interface PayCode {
  payUrl: string
  body: string
  /** How long the code holds from now on. */
  payExpireSeconds: number
}

export type PayStatus = 'WaitPay' | 'Scanned' | 'Payed' | 'Error' | 'Expired'

export interface PaymentRequests {
  'Payment.Event'(type: 'refresh' | 'watch'): PayCode | { status: PayStatus } | undefined
}

export interface MiscRequests {
  'misc:getZipFileContent'(zip: string, entry: string): string
  'misc:unzip'(zip: string, folder: string, option?: unknown): void
}

export interface UpdaterRequests {
  'updater:getCheckAtLaunch'(): 'yes' | 'no'
  'updater:setCheckAtLaunch'(value: 'yes' | 'no'): void
}

export interface ServerRequests {
  'server:listGpus'(): GpuInfo[]
  /** Stores how many local servers run, unless it is null; while it is above 0 the application does not quit. */
  'server:runningServerCount'(count: number | null): number
  'server:isSupport'(server: ServerInfo): boolean
  'server:start'(server: ServerInfo): void
  'server:ping'(server: ServerInfo): boolean
  /** Resolves once the server has ended. */
  'server:stop'(server: ServerInfo): void
  /** The servers that were started and have not ended, each as it was started. */
  'server:listStarted'(): ServerInfo[]
  'server:cancel'(server: ServerInfo): void
  'server:deletes'(server: ServerInfo): boolean
  'server:config'(server: ServerInfo): ServerConfigResult
  'server:callFunction'(
    server: ServerInfo,
    method: string,
    data: ServerFunctionData,
    option?: { timeout?: number },
  ): Result
  /** Speaks a short text with what the user has entered for a vendor, before it is stored. */
  'server:apiVoiceTest'(config: ApiVoiceConfig, text?: string): Result<{ url: string }>
  /** The host is the one writer of the stored server list: pages and the HTTP API change it record by record. */
  'server:saveRecord'(record: ServerRecord): void
  /** Answers the whole record; nothing when there is none of that key. */
  'server:changeRecord'(key: string, change: Partial<ServerRecord>): ServerRecord | undefined
  'server:removeRecord'(key: string): void
}

export interface HttpserverRequests {
  'httpserver:status'(): HttpApiStatus
  'httpserver:start'(): { code: number; msg?: string }
  'httpserver:restart'(): { code: number; msg?: string }
  'httpserver:stop'(): { code: number }
  'httpserver:getConfig'(): { lanEnabled: boolean; port: number; token: string }
  'httpserver:setConfig'(config: { lanEnabled?: unknown; token?: unknown }): { code: number; msg?: string }
}

export interface PageRequests {
  /** Starts the process that does this page's file, process and network work; answers its secret address. */
  'page:process'(): string
}

export type Requests = ConfigRequests &
  StorageRequests &
  SecretRequests &
  LogRequests &
  EventRequests &
  DbRequests &
  AppRequests &
  WindowRequests &
  FileRequests &
  WorkflowRequests &
  UserRequests &
  ViewRequests &
  PaymentRequests &
  MiscRequests &
  UpdaterRequests &
  ServerRequests &
  HttpserverRequests &
  PageRequests
