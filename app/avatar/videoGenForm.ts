/** The form for the model that makes an avatar video. */
import { mdiAccountCircleOutline } from '@mdi/js'
import type { ModelFormDefinition } from '../model/form'

export const videoGenForm: ModelFormDefinition = {
  name: 'VideoGenForm',
  functionName: 'videoGen',
  icon: mdiAccountCircleOutline,
  title: 'avatar.config',
  model: 'avatar.model',
  missing: { server: 'hint.selectAvatarModel', start: 'error.avatarModelNotStarted' },
}
