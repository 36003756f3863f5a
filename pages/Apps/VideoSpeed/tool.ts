import { mdiClockOutline, mdiCogOutline, mdiSpeedometer } from '@mdi/js'
import { videoSpeedNode as node } from './node'
import { videoSpeed as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { tags } from '../../../app/tool/show'
import { parsedVideo, renderedVideo, videoInput } from '../../../app/tool/video'

export const videoSpeed = defineTool({
  runner,
  node,
  icon: mdiSpeedometer,
  color: '#84cc16',
  titleKey: 'app.videoSpeed',
  descriptionKey: 'app.videoSpeedDesc',
  page: {
    title: 'app.videoSpeedTitle',
    description: 'app.videoSpeedDesc',
    guide: ['app.videoSpeedStepSelectVideo', 'app.videoSpeedStepSetSpeed', 'app.videoSpeedStepGenerateVideo'],
  },
  inputs: { video: videoInput },
  params: {
    speed: {
      type: 'inputNumber',
      icon: mdiClockOutline,
      label: 'common.playbackSpeed',
      placeholder: 'common.customSpeed',
      start: 1,
      min: 0.1,
      max: 10,
      step: 0.1,
      precision: 2,
      presets: { '0.25x': 0.25, '0.5x': 0.5, '0.75x': 0.75, '1x': 1, '1.25x': 1.25, '1.5x': 1.5, '2x': 2, '3x': 3 },
      isValid: speed => speed > 0,
      invalid: 'error.validPlaybackSpeed',
    },
  },
  card: [
    parsedVideo,
    { step: 'Config', icon: mdiCogOutline, label: 'common.speedConfig', show: ({ ask }) => tags(`${ask.speed}x`) },
    renderedVideo,
  ],
})
