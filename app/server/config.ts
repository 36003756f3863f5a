/** What a model server says about itself and its functions: the forms take their parameters from it. */
import type { ParamDefinition } from '../../contract/record'
import { useServerStore } from './store'
import type { AnyServerRecord, CloudServerRecord } from './record'

export interface ServerConfig {
  /** HTML from outside. */
  content?: string
  functions?: Record<string, { content?: string; param?: ParamDefinition[]; workflows?: any[] }>
  /** The address of the server's own pages, while it has any. */
  httpUrl?: string | null
  [more: string]: any
}

/** A record of the cloud says it itself; any other server is asked, and may refuse. */
export async function readServerConfig(record: AnyServerRecord): Promise<ServerConfig> {
  if (record.type === 'cloud') return record as CloudServerRecord
  const { code, msg, data } = await $mapi.server.config(await useServerStore().serverInfo(record))
  if (code !== 0) throw new Error(msg)
  return data ?? {}
}
