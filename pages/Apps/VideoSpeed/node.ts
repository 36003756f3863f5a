import { mdiSpeedometer } from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoSpeed as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const videoSpeedNode = defineFunctionNode({
  runner,
  title: 'workflow.videoSpeedTitle',
  description: 'workflow.videoSpeedDesc',
  icon: mdiSpeedometer,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settings: { speed: 1 },
  required: { video: 'error.missingVideoFile' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ speed }) => (speed ? [translate('common.speedValue', { speed })] : []),
})
