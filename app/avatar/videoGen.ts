/** A person says what somebody else has said. */
import { avatarAudio, avatarClip } from './media'
import { outsideAvatar } from './outside'
import { defineModelTask, keepUrl } from '../model/defineModelTask'

export const videoGen = defineModelTask({
  biz: 'VideoGen',
  input: async ({ param, modelConfig }) => ({
    functionName: 'videoGen',
    param,
    video: await avatarClip(modelConfig),
    audio: await avatarAudio(modelConfig),
  }),
  failure: () => 'apiRequest videoGen fail',
  result: keepUrl,
  outside: outsideAvatar,
})
