/** Messages from the host to a page. */
import type { AppEnv } from './record'
import type { WindowData } from './window'

export interface MessageData {
  APP_READY: { name: string; AppEnv: AppEnv }
  CALL_PAGE: { type: string; data: any; option?: { waitReadyTimeout?: number } }
  CHANNEL: { channel: string; data: any }
  BROADCAST: { type: string; data: any }
}

export type MessageType = keyof MessageData

export type MainProcessMessage = { [T in MessageType]: { id: string; type: T; data: MessageData[T] } }[MessageType]

/** What the host calls in our pages, by name, and what it hands over. Pages of others have names of their own. */
export interface PageCalls {
  /** What a stand-alone window is to show. */
  WindowData: Partial<WindowData[keyof WindowData]>
  /** The others go to the main window, for programs that use the HTTP API. */
  'httpserver:submitTask': { biz: string; taskId: string }
  /** `stage` is the step that waits. */
  'httpserver:continueTask': { taskId: string; stage: string; data: Record<string, unknown> }
  'httpserver:submitWorkflow': { workflowLogId: string }
  /** The list of model servers has changed. */
  'httpserver:serverReload': object
}

export interface CallPageOption {
  /** How long the page may take to register the handler, in milliseconds. */
  waitReadyTimeout?: number
  /** How long the whole call may take, in milliseconds. */
  timeout?: number
}

export interface BroadcastOption {
  limit?: boolean
  scopes?: ('main' | 'pages')[]
  /** Names of the only windows to reach. */
  pages?: string[]
}
