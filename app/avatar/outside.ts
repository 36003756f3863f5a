/** What outside programs may leave out of a video of an avatar. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { findNamed } from '../lib/named'
import type { TaskKind } from '../task/runtime'
import { VideoTemplateService } from './template'

export const outsideAvatar = {
  model: ({ serverKey }) => ({ functionName: 'videoGen', serverKey }),
  async complete(ask: Record<string, any>) {
    if (ask.videoTemplateUrl) return ask
    const saved = await VideoTemplateService.list()
    if (!saved.length) throw new Fault(translate('error.noAvatar'))
    const named = ask.videoTemplateId || ask.videoTemplateName
    const avatar = named ? findNamed(saved, named, ({ name }) => name) : saved[0]
    return { ...ask, videoTemplateId: avatar.id, videoTemplateName: avatar.name, videoTemplateUrl: avatar.video }
  },
} satisfies TaskKind['outside']
