import {
  mdiClockOutline,
  mdiImageOutline,
  mdiImagePlus,
  mdiMagnifyPlusOutline,
  mdiMovieOpenOutline,
  mdiSwapHorizontal,
} from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoMergeImageNode as node } from './node'
import { videoMergeImage as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { tags } from '../../../app/tool/show'
import { parsedVideo, renderedVideo, videoInput } from '../../../app/tool/video'
import { describeAnimation } from './animation'

const positions: Record<string, () => string> = {
  start: () => translate('common.positionStart'),
  end: () => translate('common.positionEnd'),
}

export const videoMergeImage = defineTool({
  runner,
  node,
  icon: mdiImagePlus,
  color: '#10b981',
  titleKey: 'app.videoMergeImage',
  descriptionKey: 'app.videoMergeImageDesc',
  page: {
    title: 'app.videoMergeImageTitle',
    description: 'app.videoMergeImageDesc',
    guide: [
      'app.videoMergeImageStepSelectVideoAndImage',
      'app.videoMergeImageStepSetMergeParams',
      'app.videoMergeImageStepGenerateVideo',
    ],
  },
  inputs: {
    video: videoInput,
    image: {
      icon: mdiImageOutline,
      label: 'common.imageFile',
      accept: ['jpg', 'png'],
      missing: 'error.selectImageFile',
    },
  },
  params: {
    position: {
      type: 'radio',
      icon: mdiSwapHorizontal,
      label: 'common.position',
      caption: 'common.position',
      start: 'start',
      options: [
        { value: 'start', label: positions.start },
        { value: 'end', label: positions.end },
      ],
    },
    duration: {
      type: 'inputNumber',
      icon: mdiClockOutline,
      label: 'common.length',
      caption: 'common.length',
      start: 3,
      min: 0.1,
      max: 60,
      step: 0.1,
      precision: 1,
      unit: 'common.second',
      presets: { '1s': 1, '2s': 2, '3s': 3, '5s': 5, '10s': 10 },
      isValid: seconds => seconds > 0,
      invalid: 'error.validDuration',
    },
    animation: {
      type: 'radio',
      icon: mdiMovieOpenOutline,
      label: 'common.animation',
      caption: 'common.animation',
      start: 'none',
      options: [
        { value: 'none', label: 'common.none' },
        { value: 'zoom', label: 'common.zoomIn2' },
      ],
    },
    zoomPercent: {
      type: 'inputNumber',
      icon: mdiMagnifyPlusOutline,
      label: 'common.zoomPercent',
      caption: 'common.zoomPercent',
      start: 5,
      min: 1,
      max: 100,
      precision: 0,
      unit: '%',
      when: ({ animation }) => animation === 'zoom',
      isValid: percent => percent > 0,
      invalid: 'error.validZoomPercent',
    },
  },
  card: [
    parsedVideo,
    {
      step: 'Config',
      icon: mdiImageOutline,
      label: 'common.mergeConfig',
      show: ({ ask }) => [
        ask.position in positions && tags(`${positions[ask.position]()}: ${ask.duration}s`),
        tags(...describeAnimation(ask)),
      ],
    },
    renderedVideo,
  ],
})
