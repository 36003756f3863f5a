import { mdiWaveform } from '@mdi/js'
import { longTextTts as runner } from './runner'
import { describeVoice } from '../../../app/workflow/describe'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const longTextTtsNode = defineFunctionNode({
  runner,
  title: 'app.longTextTts',
  description: 'app.longTextTtsDesc',
  icon: mdiWaveform,
  inputs: { Text: { ask: 'text', type: 'text' } },
  settings: { soundGenerate: undefined },
  required: { text: 'app.longTextLabel', soundGenerate: 'workflow.soundGenerationService' },
  missing: 'workflow.paramErrorMissing',
  outputs: { Audio: { from: 'audio', accept: ['mp3', 'wav'] } },
  settingsTitle: 'app.longTextTtsSettings',
  describe: ({ soundGenerate }) => describeVoice(soundGenerate),
})
