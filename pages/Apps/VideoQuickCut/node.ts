import { mdiContentCut } from '@mdi/js'
import { videoQuickCut as runner } from './runner'
import { describeModel } from '../../../app/workflow/describe'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const videoQuickCutNode = defineFunctionNode({
  runner,
  title: 'workflow.videoQuickCutTitle',
  description: 'workflow.videoQuickCutDesc',
  icon: mdiContentCut,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settings: { soundAsr: undefined },
  required: { video: 'error.missingVideoFile', soundAsr: 'error.configureSpeechRecognition' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ soundAsr }) => describeModel(soundAsr),
})
