import { mdiImagePlus } from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoMergeImage as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { describeAnimation } from './animation'

export const videoMergeImageNode = defineFunctionNode({
  runner,
  title: 'workflow.videoMergeImageTitle',
  description: 'workflow.videoMergeImageDesc',
  icon: mdiImagePlus,
  inputs: { Video: { ask: 'video', accept: ['mp4'] }, Image: { ask: 'image', accept: ['jpg', 'png'] } },
  settings: { position: undefined, duration: 3, animation: 'none', zoomPercent: 5 },
  required: { video: 'common.videoFile', image: 'common.imageFile' },
  missing: 'error.missingParams',
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  settingsTitle: 'workflow.videoMergeImageSettings',
  describe({ position, duration, ...animation }) {
    if (!position && !duration) return []
    const place = position === 'start' ? 'common.positionStartImage' : 'common.positionEndImage'
    return [
      translate(position ? place : 'common.notConfigured'),
      duration === undefined ? translate('common.notConfigured') : `${duration}${translate('common.second')}`,
      ...describeAnimation(animation),
    ]
  },
})
