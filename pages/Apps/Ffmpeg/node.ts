import { mdiConsole } from '@mdi/js'
import { translate } from '../../../app/lang'
import { ffmpeg as runner, numbers } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const ffmpegNode = defineFunctionNode({
  runner,
  title: 'workflow.ffmpegTitle',
  description: 'workflow.ffmpegDesc',
  icon: mdiConsole,
  inputs: Object.fromEntries(numbers.map(number => [`File${number}`, { ask: `input${number}` as const }])),
  settings: { commands: [] },
  required: {},
  outputs: Object.fromEntries(numbers.map(number => [`Output${number}`, { from: `output${number}` }])),
  settingsTitle: 'app.ffmpegSettings',
  describe: ({ commands }) => (commands?.length ? ['ffmpeg', ...commands] : [translate('common.notConfigured')]),
})
