import { mdiMagnify } from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoZoom as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const videoZoomNode = defineFunctionNode({
  runner,
  title: 'workflow.videoZoomTitle',
  description: 'workflow.videoZoomDesc',
  icon: mdiMagnify,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settings: { zoomDurationMs: 500 },
  required: { video: 'error.missingVideoFile' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ zoomDurationMs }) => [
    zoomDurationMs ? `${translate('common.zoomDuration')} ${zoomDurationMs}ms` : translate('common.notConfigured'),
  ],
})
