/** Model servers as the page's stores hold them. */
import type { ServerRecord } from '../../contract/record'

export const EnumServerStatus = {
  STOPPED: 'stopped',
  STARTING: 'starting',
  RUNNING: 'running',
  STOPPING: 'stopping',
  ERROR: 'error',
} as const
export type ServerStatus = (typeof EnumServerStatus)[keyof typeof EnumServerStatus]

/** What the page knows of a server while it lives. */
export interface ServerRuntime {
  status: ServerStatus
  /** Whether a server that needs no start is working on a call. */
  autoStartStatus: ServerStatus
  /** The page channel for the server's events; empty once it is closed. */
  eventChannelName: string
  /** Data path. */
  logFile: string
  startTimestampMS: number
}

/** A stored server with what is known of it now. Without a runtime only the status is. */
export type LiveServerRecord = ServerRecord & {
  status: ServerStatus
  runtime: Pick<ServerRuntime, 'status'> & Partial<ServerRuntime>
}

/** A model of the account in the cloud. Its `functions` map each name to what the cloud says about it. */
export interface CloudServerRecord {
  key: string
  name: string
  version: string
  title: string
  type: 'cloud'
  autoStart: true
  status: ServerStatus
  functions: Record<string, { content?: string }>
  runtime: { functions: string[]; content: string }
  [more: string]: any
}

export type AnyServerRecord = ServerRecord | CloudServerRecord

/** Such names belong to the cloud: the host gives their servers the rights of the account. */
export const isCloudName = (nameOrKey: string) => nameOrKey.startsWith('Cloud')

export const isComfyUI = ({ config }: AnyServerRecord) => config?.type === 'comfyui'

/** Started by the host when needed, or always there. */
export const needsNoStart = ({ type, autoStart }: { type: string; autoStart: boolean }) => type === 'cloud' || autoStart
