import { mdiSubtitlesOutline } from '@mdi/js'
import { videoSubtitle as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const videoSubtitleNode = defineFunctionNode({
  runner,
  title: 'workflow.videoSubtitleTitle',
  description: 'workflow.videoSubtitleDesc',
  icon: mdiSubtitlesOutline,
  inputs: { Video: { ask: 'video', accept: ['mp4'] }, Subtitle: { ask: 'subtitle', accept: ['srt'] } },
  required: { video: 'common.videoFile', subtitle: 'common.subtitleFile' },
  missing: 'error.missingParams',
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
})
