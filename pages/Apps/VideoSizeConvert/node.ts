import { mdiAspectRatio } from '@mdi/js'
import { translate, translateText } from '../../../app/lang'
import { videoSizeConvert as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { fillModes } from './fill'

export const videoSizeConvertNode = defineFunctionNode({
  runner,
  title: 'workflow.videoSizeConvertTitle',
  description: 'workflow.videoSizeConvertDesc',
  icon: mdiAspectRatio,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settings: { targetWidth: 1920, targetHeight: 1080, fillMode: 'black' },
  required: { video: 'error.missingVideoFile' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ targetWidth, targetHeight, fillMode = 'black' }) => [
    targetWidth && targetHeight
      ? `${targetWidth}x${targetHeight} (${translateText(fillModes[fillMode] ?? fillMode)})`
      : translate('common.notConfigured'),
  ],
})
