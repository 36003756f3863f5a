import { mdiMagnify, mdiMagnifyPlusOutline, mdiTagOutline, mdiVideoOutline } from '@mdi/js'
import { h } from 'vue'
import { videoZoomNode as node } from './node'
import { videoZoom as runner } from './runner'
import ConfirmResult from '../../../app/tool/ConfirmResult.vue'
import { defineTool } from '../../../app/tool/defineTool'
import MarkedParts from '../../../app/tool/MarkedParts.vue'
import { lines, player } from '../../../app/tool/show'
import { rectSelector as selector } from '../../../app/video-editor/selection'
import { parsedVideo, videoInput } from '../../../app/tool/video'

export const videoZoom = defineTool({
  runner,
  node,
  icon: mdiMagnify,
  color: '#f97316',
  titleKey: 'app.videoZoom',
  descriptionKey: 'app.videoZoomDesc',
  page: {
    title: 'app.videoZoomTitle',
    description: 'app.videoZoomDesc',
    guide: ['app.stepSelectVideo', 'app.stepSetZoomNode', 'app.stepGenerateVideo'],
  },
  inputs: { video: videoInput },
  params: {
    zoomDurationMs: {
      type: 'slider',
      icon: mdiMagnifyPlusOutline,
      label: 'common.zoomDuration',
      caption: 'common.zoomDuration',
      start: 500,
      min: 100,
      max: 2000,
      step: 100,
      unit: 'ms',
      presets: { '100ms': 100, '200ms': 200, '500ms': 500, '1000ms': 1000, '2000ms': 2000 },
      isValid: duration => duration > 0,
      invalid: 'error.validZoomDuration',
    },
  },
  card: [
    parsedVideo,
    {
      step: 'Config',
      icon: mdiTagOutline,
      label: 'common.zoomMark',
      show: ({ record }) => h(MarkedParts, { task: { runner, record, selector }, label: 'common.manualSetTimeNode' }),
    },
    {
      step: 'Render',
      icon: mdiVideoOutline,
      label: 'common.videoSynthesis',
      show: ({ job, record }) =>
        lines(
          player(job.Render.file),
          h(ConfirmResult, { runner, record, step: 'RenderConfirm', label: 'common.confirmDone' }),
        ),
    },
  ],
})
