/** The scene that the live server plays: who speaks, what is said and shown, and what is answered. */
import { translate } from '../lang'
import { DataStorageService } from '../lib/dataStorage'
import type { LiveConfig } from './config'
import type { KnowledgeRecord, KnowledgeType } from './knowledge'
import { LiveAvatarService } from './library'

/** There is one scene. */
export const sceneId = 'live'

/** What is said at a time, and the video that is shown with it. */
const talk = (kind: string, { id, title, content: { reply, replies, url } }: KnowledgeRecord) => ({
  id: `${kind}${id}`,
  title,
  talks: [{ value: reply }, ...(replies ?? []).map(({ value }) => ({ value }))],
  video: url,
})

/** Throws the text that tells the user what is missing. */
async function buildData({ mode, avatar, video }: LiveConfig) {
  const avatars = []
  if (mode === 'avatar') {
    const chosen = await LiveAvatarService.get(avatar.avatarId)
    if (!chosen) throw translate('live.noAvatarSelected')
    avatars.push({ id: `Avatar${chosen.id}`, title: chosen.name, url: chosen.video })
  }
  const records = (await DataStorageService.list('LiveKnowledge')) as KnowledgeRecord[]
  const enabled = (type: KnowledgeType) => records.filter(({ content }) => content.enable && content.type === type)
  const loop = (type: KnowledgeType) => {
    const found = enabled(type)
    if (!found.length) throw translate('live.noLoopMaterialSelected')
    return found
  }
  return {
    avatars,
    flowVideos: video.enable
      ? loop('flowVideo').map(({ id, title, content: { url } }) => ({ id: `FlowVideo${id}`, title, video: url }))
      : [],
    flowTalks: loop('flowTalk').map(record => talk('FlowTalk', record)),
    users: enabled('user').map(record => ({ ...talk('User', record), keywords: record.content.keywords })),
    systems: enabled('system').map(record => ({ ...talk('System', record), systemType: record.content.systemType })),
  }
}

/** A saved voice speaks through our HTTP API. */
function speech({ voiceId, ttsProvider, ttsProviderParam, ttsProviderSetting }: LiveConfig['config']) {
  if (!voiceId) return { ttsProvider, ttsProviderParam, ttsProviderSetting }
  return { ttsProvider: `Voice:${voiceId}`, ttsProviderParam: {}, ttsProviderSetting: { voiceId } }
}

const loops = ({ flowVideoMode, flowTalkMode, flowTalkDelayMin, flowTalkDelayMax }: LiveConfig['config']) => ({
  flowVideoMode,
  flowTalkMode,
  flowTalkDelayMin,
  flowTalkDelayMax,
})

export async function buildScene(live: LiveConfig) {
  const { model, mode, avatar, video, config } = live
  return {
    id: sceneId,
    model,
    avatar: { enable: mode === 'avatar', width: avatar.width, height: avatar.height },
    audio: { enable: mode === 'audio' },
    video: { ...video },
    config: {
      ...loops(config),
      ...speech(config),
      eventDefaultUsername: config.eventDefaultUsername,
      eventEnterIgnoreSecond: config.eventEnterIgnoreSecond,
    },
    data: await buildData(live),
  }
}

/** What can change while the scene plays. */
export const buildUpdate = async (live: LiveConfig) => ({
  id: sceneId,
  config: loops(live.config),
  data: await buildData(live),
})
