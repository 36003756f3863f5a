/** What the form for an avatar video gives, as it is kept with the task. */
import { mdiAccountCircleOutline } from '@mdi/js'
import type { ModelFormDefinition } from '../model/form'

export interface VideoGenFormValue {
  serverKey: string
  serverName: string
  serverTitle: string
  serverVersion: string
  videoTemplateId: number
  videoTemplateName: string
  /** The clip in the hub. */
  videoTemplateUrl: string
  param: Record<string, any>
}

export const videoGenForm: ModelFormDefinition = {
  name: 'VideoGenForm',
  functionName: 'videoGen',
  icon: mdiAccountCircleOutline,
  title: 'avatar.config',
  model: 'avatar.model',
  missing: { server: 'hint.selectAvatarModel', start: 'error.avatarModelNotStarted' },
}
