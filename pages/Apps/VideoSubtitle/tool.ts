import { mdiFileOutline, mdiSubtitlesOutline, mdiVideoOutline, mdiVolumeHigh } from '@mdi/js'
import { videoSubtitleNode as node } from './node'
import { videoSubtitle as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { player, videoTags } from '../../../app/tool/show'
import { videoInput } from '../../../app/tool/video'

export const videoSubtitle = defineTool({
  runner,
  node,
  icon: mdiSubtitlesOutline,
  color: '#0ea5e9',
  titleKey: 'app.videoSubtitle',
  descriptionKey: 'app.videoSubtitleDesc',
  page: {
    title: 'app.videoSubtitleTitle',
    description: 'app.videoSubtitleDesc',
    guide: [
      'app.videoSubtitleStepSelectFile',
      'app.videoSubtitleStepParseContent',
      'app.videoSubtitleStepCompositeVideo',
    ],
  },
  inputs: {
    video: videoInput,
    subtitle: {
      icon: mdiFileOutline,
      label: 'common.subtitleFile',
      accept: ['srt'],
      missing: 'error.selectSubtitleFile',
    },
  },
  params: {},
  card: [
    { step: 'Prepare', icon: mdiVolumeHigh, label: 'common.parseVideo', show: ({ job }) => videoTags(job.Prepare) },
    {
      step: 'Render',
      icon: mdiVideoOutline,
      label: 'common.videoSynthesis',
      show: ({ job }) => player(job.Render.file),
    },
  ],
})
