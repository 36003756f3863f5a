import { mdiAspectRatio, mdiCogOutline, mdiVideoOutline } from '@mdi/js'
import { translate, translateText } from '../../../app/lang'
import { videoSizeConvert as runner } from '../../../app/task/runner/VideoSizeConvert'
import { defineTool } from '../../../app/tool/defineTool'
import { player, tags, videoTags } from '../../../app/tool/show'
import { fillModes } from './fill'
import SizeForm from './SizeForm.vue'

export const videoSizeConvert = defineTool({
  runner,
  icon: mdiAspectRatio,
  color: '#f43f5e',
  titleKey: 'app.videoSizeConvert',
  descriptionKey: 'app.videoSizeConvertDesc',
  page: {
    title: 'app.videoSizeConvertTitle',
    description: 'app.videoSizeConvertDesc',
    guide: [
      'app.videoSizeConvertStepSelectVideo',
      'app.videoSizeConvertStepSetSize',
      'app.videoSizeConvertStepGenerateVideo',
    ],
  },
  inputs: {
    video: { icon: mdiVideoOutline, label: 'common.videoFile', accept: ['mp4'], missing: 'error.selectVideoFile' },
  },
  form: SizeForm,
  card: [
    { step: 'Prepare', icon: mdiVideoOutline, label: 'common.parseVideo', show: ({ job }) => videoTags(job.Prepare) },
    {
      step: 'Config',
      icon: mdiCogOutline,
      label: 'common.sizeConfig',
      show: ({ ask }) =>
        tags(
          `${translate('common.targetSize')} ${ask.targetWidth}x${ask.targetHeight}`,
          `${translate('common.fillMode')} ${translateText(fillModes[ask.fillMode] ?? ask.fillMode ?? '')}`,
        ),
    },
    { step: 'Render', icon: mdiVideoOutline, label: 'common.videoRender', show: ({ job }) => player(job.Render.file) },
  ],
})
