/** Messages from the host to a page. */
import type { AppEnv } from './record'

export interface MessageData {
  APP_READY: { name: string; AppEnv: AppEnv }
  CALL_PAGE: { type: string; data: any; option?: { waitReadyTimeout?: number } }
  CHANNEL: { channel: string; data: any }
  BROADCAST: { type: string; data: any }
}

export type MessageType = keyof MessageData

export type MainProcessMessage = { [T in MessageType]: { id: string; type: T; data: MessageData[T] } }[MessageType]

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
