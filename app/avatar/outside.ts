/** What outside programs may leave out of a video of an avatar. */
import type { TaskKind } from '../task/runtime'
import { VideoTemplateService } from './template'

export const outsideAvatar = {
  model: ({ ttsServerKey }) => ({ functionName: 'videoGen', serverKey: ttsServerKey }),
  complete: async (ask: Record<string, any>) => ({
    ...ask,
    videoTemplateUrl: ask.videoTemplateUrl || (await VideoTemplateService.list())[0]?.video,
  }),
} satisfies TaskKind['outside']
