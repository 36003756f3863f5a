/** The avatars and the voices that a live can have. */
import { createVideoTemplateService } from '../avatar/template'
import { createVoiceService } from '../voice/voice'

export const LiveAvatarService = createVideoTemplateService('live_avatar', {
  title: 'live.avatar',
  desc: 'live.avatarManage',
  addTitle: 'live.addAvatar',
  route: '/live?tab=avatar',
  testPrefix: 'LiveAvatar',
})

export const LiveVoiceService = createVoiceService('LiveVoice', {
  title: 'live.voice',
  desc: 'live.voiceManage',
  route: '/live?tab=voice',
})
