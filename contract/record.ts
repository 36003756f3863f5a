/** Records that host, bridge and pages share. */

/** The answer of an operation that crosses a process boundary: 0 is success, -1 failure with its text in `msg`. */
export interface Result<T = any> {
  code: number
  msg: string
  data?: T
}

/** The application's folders. In a page the paths are null until the host has told them. */
export interface AppEnv {
  isInit: boolean
  appRoot: string
  appData: string
  userData: string
  dataRoot: string
  /** The data root that would apply without `VELMORA_DATA_ROOT`. */
  dataRootDefault: string
}

export type PlatformName = 'win' | 'osx' | 'linux'
export type PlatformArch = 'x86' | 'arm64'

export interface NetworkAddress {
  name: string
  address: string
  family: string
  internal: boolean
}

/** How one field of a model function's form is drawn and checked. */
export interface ParamDefinition {
  name: string
  title: string
  type:
    | 'input'
    | 'textarea'
    | 'inputNumber'
    | 'select'
    | 'switch'
    | 'slider'
    | 'speaker'
    | 'file'
    | 'audio'
    | 'soundPromptId'
    | 'text'
    | 'radio'
    | 'number'
    | 'gpuSelector'
  defaultValue?: any
  default?: any
  placeholder?: string
  required?: boolean
  hint?: string
  min?: number
  max?: number
  step?: number
  options?: FieldOption[]
  speakers?: Speaker[]
  /** The file that is chosen here goes to another machine. */
  isSent?: boolean
  [more: string]: any
}

export interface FieldOption {
  value: string | number | boolean
  label: string
  disabled?: boolean
}

/** A voice that a model brings with it. */
export interface Speaker {
  name: string
  title: string
  langs?: string[]
  tags?: string[]
  /** Address of a small picture, and of a sample. */
  cover?: string
  preview?: string
  /** Fields that only this speaker has. */
  param?: ParamDefinition[]
}

type ServerType = 'local' | 'localDir' | 'cloud' | 'remote' | 'api'

/** A model server as it is stored; its key is name and version joined by "|". */
export interface ServerRecord {
  key: string
  name: string
  title: string
  version: string
  type: ServerType
  autoStart: boolean
  functions: string[]
  localPath: string
  settings: ParamDefinition[]
  setting: Record<string, any>
  config: Record<string, any>
  [more: string]: any
}

export const generateServerKey = ({ name, version }: Pick<ServerRecord, 'name' | 'version'>) => `${name}|${version}`

/** The key of the server that a task, or the form of a function, names. */
export const namedServerKey = (named: { serverName: string; serverVersion: string }) =>
  generateServerKey({ name: named.serverName, version: named.serverVersion })

/** What the host needs to address one model server. */
export interface ServerInfo {
  /** Folder of the package; also the key under which its live module is kept. */
  localPath: string
  name: string
  version: string
  type: ServerType
  setting: Record<string, any>
  /** Data path of the current run's log file, or empty. */
  logFile: string
  /** Page channel that takes the server's events, or empty. */
  eventChannelName: string
  /** A copy of the whole server record. */
  config: Record<string, any>
}

export interface ServerFunctionData {
  /** A prefix that names the task kind, "_" and the task row's id. */
  id: string
  /** The task's stored result, from which a server may resume. */
  result: Record<string, any>
  param: Record<string, any>
  [input: string]: any
}

/** "retry" means: the server is busy and did nothing, ask again later. */
export type ServerFunctionResult<T = any> = Result<{ type: 'success' | 'retry'; start: number; end: number; data: T }>

export type ServerEventType =
  | 'starting'
  | 'running'
  | 'success'
  | 'error'
  | 'stopping'
  | 'stopped'
  | 'taskRunning'
  | 'taskStatus'
  | 'taskResult'
  | 'action'
  | 'liveTalk'

export interface ServerEvent {
  type: ServerEventType
  data: any
}

export type ServerConfigResult = Result<{
  httpUrl: string | null
  content: string
  functions: Record<string, { content?: string; param?: ParamDefinition[]; workflows?: any[] }>
  general?: any[]
  workflows?: any[]
}>

export interface GpuInfo {
  id: string
  name: string
  /** Video memory in GB, rounded up. */
  size: number
}

/** The cloud account as pages see it; `user.id` is null while nobody is signed in. */
export interface UserRecord {
  apiToken: string
  user: { id: string | number | null; name: string; avatar: string; deviceCode: string }
  data: Record<string, any>
  basic: Record<string, any>
}

export interface HttpApiStatus {
  running: boolean
  port: number
  localAddr: string
  lanEnabled: boolean
  /** Where the API listens for the local network. */
  lanAddr: string
  bindAddr: string
  /** What keeps the API from listening where it should, for the user to read. */
  reason?: string
}
