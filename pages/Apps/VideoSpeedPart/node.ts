import { mdiFastForward } from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoSpeedPart as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const videoSpeedPartNode = defineFunctionNode({
  runner,
  title: 'workflow.videoSpeedPartTitle',
  description: 'workflow.videoSpeedPartDesc',
  icon: mdiFastForward,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settings: { speed: 5 },
  required: { video: 'error.missingVideoFile' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ speed }) => [translate(speed ? 'common.accelerationValue' : 'common.notConfigured', { speed: speed! })],
})
