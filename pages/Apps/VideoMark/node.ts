import { mdiWatermark } from '@mdi/js'
import { defaultMarkLook } from '../../../app/task/frame/mark'
import { videoMark as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { describeMarkLook } from './describe'

export const videoMarkNode = defineFunctionNode({
  runner,
  title: 'workflow.videoMarkTitle',
  description: 'workflow.videoMarkDesc',
  icon: mdiWatermark,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settingsWithZero: defaultMarkLook,
  required: { video: 'error.missingVideoFile' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  settingsTitle: 'app.videoMarkSetting',
  describe: describeMarkLook,
})
