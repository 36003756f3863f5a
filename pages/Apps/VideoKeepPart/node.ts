import { mdiScissorsCutting } from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoKeepPart as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

const actions = { remove: 'app.removeSelectedSegments', keep: 'app.keepSelectedSegments' } as const
const accept = ['mp4', 'avi', 'mov', 'mkv', 'wmv', 'flv', 'webm']

export const videoKeepPartNode = defineFunctionNode({
  runner,
  title: 'workflow.videoKeepPartTitle',
  description: 'workflow.videoKeepPartDesc',
  icon: mdiScissorsCutting,
  inputs: { Video: { ask: 'video', accept, placeholder: 'workflow.selectVideoFile' } },
  settings: { action: 'remove' },
  required: { video: 'error.selectVideoFile' },
  outputs: { Video: { from: 'video', placeholder: 'workflow.processedVideoFile' } },
  settingsTitle: 'app.paramTitle',
  describe: ({ action }) => [translate(action ? actions[action] : 'common.notConfigured')],
})
