import { mdiAspectRatio, mdiCogOutline } from '@mdi/js'
import { translate, translateText } from '../../../app/lang'
import { videoSizeConvertNode as node } from './node'
import { videoSizeConvert as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { tags } from '../../../app/tool/show'
import { parsedVideo, renderedVideo, videoInput } from '../../../app/tool/video'
import { fillModes } from './fill'
import SizeForm from './SizeForm.vue'

export const videoSizeConvert = defineTool({
  runner,
  node,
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
  inputs: { video: videoInput },
  form: SizeForm,
  card: [
    parsedVideo,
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
    renderedVideo,
  ],
})
