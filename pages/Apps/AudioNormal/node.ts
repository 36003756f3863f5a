import { mdiVolumeHigh } from '@mdi/js'
import { translate } from '../../../app/lang'
import { audioNormal as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const audioNormalNode = defineFunctionNode({
  runner,
  title: 'workflow.audioNormalTitle',
  description: 'workflow.audioNormalDesc',
  icon: mdiVolumeHigh,
  inputs: { File: { ask: 'file', accept: ['mp4', 'avi', 'mov', 'mp3', 'wav', 'flac'] } },
  settingsWithZero: { normalizationPercentage: 100 },
  required: { file: 'workflow.errorFileParam' },
  outputs: { File: { from: 'file', accept: ['mp4', 'mp3'] } },
  settingsTitle: 'app.audioNormalSettings',
  describe: ({ normalizationPercentage: value }) =>
    value ? [translate('app.normalizationLevelValue', { value })] : [],
})
