/** Saved voices: a model server with its parameters, or with a recording whose voice it imitates. */
import { reactive } from 'vue'
import { Fault, faultText } from '../../contract/fault'
import type { ServerFunctionResult } from '../../contract/record'
import type { TextKey } from '../lang'
import { DataStorageService, type DataStorageRecord } from '../lib/dataStorage'
import { removeUnusedFiles } from '../lib/hub'
import { ObjectUtil } from '../lib/object'
import { createTurns } from '../lib/turn'
import { sleep, waitUntil } from '../lib/wait'
import { useServerStore } from '../server/store'
import { EnumServerStatus, type AnyServerRecord } from '../server/record'
import { speechInput } from '../model/call'

export interface VoiceContent {
  /** Name and version joined by "|". */
  serverKey: string
  serverName: string
  serverTitle: string
  serverVersion: string
  previewUrl: string
  previewText: string
  type: 'tts' | 'clone'
  param: Record<string, any>
  /** The recording of a cloned voice, and the words spoken in it. */
  promptUrl?: string
  promptText?: string
}

export type VoiceRecord = DataStorageRecord & { content: VoiceContent }
type NewVoice = Pick<VoiceRecord, 'title' | 'content'>

type PreviewState = { status: 'generating' } | { status: 'failed'; message: string }

/** By library and voice id. A voice without an entry has its preview, or has not asked for one yet. */
const voicePreviewStates = reactive(new Map<string, PreviewState>())

/** A busy server is asked again every second. */
const attempts = 60
const pause = 1000

const isBusy = (server: AnyServerRecord) =>
  useServerStore().getServerRuntime(server).autoStartStatus === EnumServerStatus.RUNNING

/** Previews for one server are made one after another, so that many of them do not fail because it is busy. */
const previewTurns = createTurns<string>()

/** All that a preview depends on. */
export const spokenWith = ({ previewUrl: _, ...content }: VoiceContent) => JSON.stringify(content)

/** How a library is shown. */
interface Shown {
  title: TextKey
  desc: TextKey
  /** Where the user finds it. */
  route: string
}

/** The library's `biz` also begins the names of its test actions. */
export function createVoiceService(biz: string, shown: Shown) {
  const inTurn = createTurns<number>()
  const stateKey = (id: number) => `${biz}:${id}`
  const state = (id: number) => voicePreviewStates.get(stateKey(id))

  const get = async (id: number) => (await DataStorageService.get(id)) as VoiceRecord | null

  function buildModelConfig({ content }: Pick<VoiceRecord, 'content'>, text: string) {
    const { type, serverKey, param = {}, promptUrl = '', promptText = '' } = content
    return type === 'clone'
      ? { type: 'SoundClone' as const, cloneServerKey: serverKey, cloneParam: param, promptUrl, promptText, text }
      : { type: 'SoundTts' as const, ttsServerKey: serverKey, ttsParam: param, text }
  }

  /** Answers a new file in the hub. */
  async function synthesize(voice: Pick<VoiceRecord, 'content'>, text: string): Promise<string> {
    if (!voice.content) throw new Fault('VoiceContentMissing')
    const content = ObjectUtil.clone(voice.content)
    const servers = useServerStore()
    const server = servers.getByNameVersion(content.serverName, content.serverVersion)
    if (!server) throw new Fault('VoiceServerNotFound')
    const info = await servers.serverInfo(server)
    const form = buildModelConfig({ content }, text)
    const { functionName, ...input } = speechInput(form)
    const id = `${form.type}_voice_${Date.now()}_${Math.floor(Math.random() * 10_000)}`
    let answer: ServerFunctionResult
    for (let attempt = 1; ; attempt++) {
      answer = await servers.call(info, functionName, { id, result: {}, ...input, text })
      if (answer.code) throw new Fault(answer.msg || 'SynthesizeFailed')
      if (answer.data?.type !== 'retry') break
      if (attempt === attempts) throw new Fault('SynthesizeBusy')
      // Between two tasks the server is free for a moment only.
      await (isBusy(server) ? waitUntil(() => !isBusy(server), 10, pause / 1000) : sleep(pause))
    }
    if (!answer.data?.data?.url) throw new Fault('SynthesizeEmptyResult')
    return $mapi.file.hubSave(answer.data.data.url)
  }

  /** Answers the voice as it is now when it has changed meanwhile, so that another preview has to be made. */
  const savePreview = (spoken: VoiceRecord, previewUrl: string) =>
    inTurn(spoken.id, async () => {
      const stored = await get(spoken.id)
      const fits = stored && spokenWith(stored.content) === spokenWith(spoken.content)
      if (fits) await DataStorageService.update(spoken.id, { content: { ...stored.content, previewUrl } })
      await removeUnusedFiles([fits ? stored.content.previewUrl : previewUrl])
      return fits || stored?.content.previewUrl ? null : stored
    })

  async function speakPreview(voice: VoiceRecord, text: string) {
    const made = await previewTurns(voice.content.serverKey, () => synthesize(voice, text))
    const changed = await savePreview(voice, made)
    if (changed) await speakPreview(changed, changed.content.previewText || text)
  }

  return {
    ...shown,
    biz,
    list: async () => (await DataStorageService.list(biz)) as VoiceRecord[],
    get,
    add: (voice: NewVoice) => DataStorageService.add(biz, voice),
    update: (id: number, changes: Partial<NewVoice>) => inTurn(id, () => DataStorageService.update(id, changes)),

    delete: (voice: VoiceRecord) => DataStorageService.delete(voice),

    buildModelConfig,
    synthesize,
    previewStatus: (id: number) => state(id)?.status ?? '',
    previewError(id: number) {
      const preview = state(id)
      return preview?.status === 'failed' ? preview.message : ''
    },

    /** Speaks the text for others to hear how the voice sounds. Ends when the preview stands, or has failed. */
    async generatePreview(voice: VoiceRecord, text: string, done?: () => unknown) {
      const { id } = voice
      if (!id || state(id)?.status === 'generating') return
      voicePreviewStates.set(stateKey(id), { status: 'generating' })
      try {
        await speakPreview(voice, text)
        voicePreviewStates.delete(stateKey(id))
        await done?.()
      } catch (error) {
        voicePreviewStates.set(stateKey(id), { status: 'failed', message: faultText(error) })
      }
    },
  }
}

export type VoiceService = ReturnType<typeof createVoiceService>

export const SoundVoiceService = createVoiceService('SoundVoice', {
  title: 'soundVoice.title',
  desc: 'soundVoice.manage',
  route: '/video?tab=voice',
})
