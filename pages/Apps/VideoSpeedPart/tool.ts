import { mdiClockOutline, mdiFastForward, mdiTagOutline, mdiVideoOutline } from '@mdi/js'
import { h } from 'vue'
import { videoSpeedPartNode as node } from './node'
import { videoSpeedPart as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import MarkedParts from '../../../app/tool/MarkedParts.vue'
import { player } from '../../../app/tool/show'
import { timeRangeSelector as selector } from '../../../app/video-editor/selection'
import { parsedVideo, videoInput } from '../../../app/tool/video'

export const videoSpeedPart = defineTool({
  runner,
  node,
  icon: mdiFastForward,
  color: '#d946ef',
  titleKey: 'app.videoSpeedPart',
  descriptionKey: 'app.videoSpeedPartDesc',
  page: {
    title: 'app.videoSpeedPartTitle',
    description: 'app.videoSpeedPartDesc',
    guide: [
      'app.videoSpeedPartStepSelectVideo',
      'app.videoSpeedPartStepSetSpeedNodes',
      'app.videoSpeedPartStepGenerateVideo',
    ],
  },
  inputs: { video: videoInput },
  params: {
    speed: {
      type: 'inputNumber',
      icon: mdiClockOutline,
      label: 'common.accelerationCoefficient',
      placeholder: 'common.accelerationCoefficient',
      start: 5,
      min: 1,
      max: 10,
      step: 0.5,
      precision: 1,
      presets: { '2x': 2, '3x': 3, '4x': 4, '5x': 5, '6x': 6, '8x': 8, '10x': 10 },
      isValid: speed => speed > 0,
      invalid: 'error.validAcceleration',
    },
  },
  card: [
    parsedVideo,
    {
      step: 'Config',
      icon: mdiTagOutline,
      label: 'common.speedMark',
      show: ({ record }) => h(MarkedParts, { task: { runner, record, selector }, label: 'common.setSpeedTimeRange' }),
    },
    {
      step: 'Render',
      icon: mdiVideoOutline,
      label: 'common.videoSynthesis',
      show: ({ job }) => player(job.Render.file),
    },
  ],
})
