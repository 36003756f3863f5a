/** Who can speak in a live beside the user's voices: what the live server brings, and servers that are made for it. */
import { recordsOf, textOf } from '../../contract/data'
import { readFields } from '../../contract/form-field'
import type { ParamDefinition, Result } from '../../contract/record'
import { Dialog } from '../lib/dialog'
import { readServerConfig } from '../server/config'
import { EnumServerStatus } from '../server/record'
import { useServerStore } from '../server/store'

export interface TtsProvider {
  name: string
  title: string
  param: ParamDefinition[]
  /** Where the live server reaches it. */
  setting: { httpUrl?: string }
}

/** Takes the live server's answer to "config". A server that cannot say what it offers is left out. */
export async function listTtsProviders({ data }: Result): Promise<TtsProvider[]> {
  const own = recordsOf(data?.ttsProviders).map(({ name, title, param, setting }) => ({
    name: textOf(name),
    title: textOf(title),
    param: readFields(param),
    setting: setting ?? {},
  }))
  const made = useServerStore().records.filter(
    ({ name, status }) => name === 'server-live-indextts' && status === EnumServerStatus.RUNNING,
  )
  const found = await Promise.all(
    made.map(async record => {
      const config = await readServerConfig(record).catch(Dialog.tipError)
      if (!config) return []
      const { httpUrl, functions } = config
      const { param = [] } = functions.soundTts ?? functions.soundClone ?? {}
      return { name: record.name, title: record.title, param, setting: httpUrl ? { httpUrl } : {} }
    }),
  )
  return [...own, ...found.flat()]
}
