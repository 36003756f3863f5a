/** The model servers and avatar clips that the signed-in account may use in the cloud. */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { AppConfig } from '../../contract/config'
import { recordOf, recordsOf, textOf, textsOf, webAddress } from '../../contract/data'
import { faultText } from '../../contract/fault'
import { generateServerKey } from '../../contract/record'
import { sleep } from '../lib/wait'
import { serverContentHtml } from './label'
import { EnumServerStatus, type CloudServerRecord } from './record'

export interface CloudVideoTemplate {
  id: number | string
  title: string
  cover: string
  tags: string[]
}

/** How long work that needs a model of the cloud waits for the cloud's list, in milliseconds. */
const patience = 30_000

const post = async (api: string, data: object = {}) => (await $mapi.user.apiPost(api, data)).data

export const useServerCloudStore = defineStore('serverCloud', () => {
  const isReady = ref(false)
  const records = ref<CloudServerRecord[]>([])
  const videoTemplateRecords = ref<CloudVideoTemplate[]>([])

  async function refresh() {
    if (!AppConfig.apiBaseUrl) return
    const { records: list } = recordOf(await post('server/all'))
    records.value = recordsOf(list).map(server => {
      const { name, version } = { name: textOf(server.name), version: textOf(server.version) }
      return {
        ...server,
        key: generateServerKey({ name, version }),
        name,
        version,
        title: textOf(server.title, name),
        status: EnumServerStatus.RUNNING,
        type: 'cloud',
        autoStart: true,
        functions: recordOf(server.functions),
        runtime: { functions: Object.keys(recordOf(server.functions)), content: serverContentHtml(server) },
      }
    })
  }

  /** Without network or account there are no cloud servers; whoever waits for them goes on all the same. */
  async function init() {
    await refresh().catch(error => $mapi.log.info('ServerCloud.Init', faultText(error)))
    isReady.value = true
  }
  const loaded = Promise.race([init(), sleep(patience)])
  // Another account may have other models.
  __page.onBroadcast('UserChange', () => void init())

  return {
    isReady,
    records,
    videoTemplateRecords,
    /** Resolves once the first load has ended, well or badly, or takes too long. */
    waitReady: async () => void (await loaded),
    refresh,
    getByKey: (key: string) => records.value.find(record => record.key === key),
    getByNameVersion: (name: string, version: string) =>
      records.value.find(record => record.name === name && record.version === version),

    async listVideoTemplates() {
      const { records } = await post('velmora/video_template/all')
      videoTemplateRecords.value = recordsOf(records).map(({ id, title, cover, tags }) => ({
        id,
        title: textOf(title),
        cover: webAddress(cover),
        tags: textsOf(tags),
      }))
    },
    /** Address of the clip, or empty. */
    getVideoTemplate: async (id: number | string): Promise<string> =>
      webAddress(recordOf((await post('velmora/video_template/get', { id })).record).video),
  }
})
