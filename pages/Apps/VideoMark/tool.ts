import { mdiTagOutline, mdiVideoOutline, mdiWatermark } from '@mdi/js'
import { h } from 'vue'
import { translate } from '../../../app/lang'
import { videoMarkNode as node } from './node'
import { videoMark as runner } from './runner'
import ConfirmResult from '../../../app/tool/ConfirmResult.vue'
import { defineTool } from '../../../app/tool/defineTool'
import MarkedParts from '../../../app/tool/MarkedParts.vue'
import { lines, player, tags, videoTags } from '../../../app/tool/show'
import { rectSelector as selector } from '../../../app/video-editor/selection'
import { describeMarkLook } from './describe'
import MarkForm from './MarkForm.vue'

/** A mark is short, and the user can make it longer. */
const option = { defaultRectSelectorDuration: 1 }

export const videoMark = defineTool({
  runner,
  node,
  icon: mdiWatermark,
  color: '#a855f7',
  titleKey: 'app.videoMark',
  descriptionKey: 'app.videoMarkDesc',
  page: {
    title: 'app.videoMarkTitle',
    description: 'app.videoMarkDesc',
    guide: ['app.stepSelectVideo', 'app.stepSetMarkNode', 'app.stepGenerateVideo'],
  },
  inputs: {
    video: { icon: mdiVideoOutline, label: 'app.videoFile', accept: ['mp4'], missing: 'error.selectVideoFile' },
  },
  form: MarkForm,
  unknownTask: taskId => translate('error.taskNotExist', { taskId }),
  card: [
    { step: 'Prepare', icon: mdiVideoOutline, label: 'app.parseVideo', show: ({ job }) => videoTags(job.Prepare) },
    {
      step: 'Config',
      icon: mdiTagOutline,
      label: 'app.markConfig',
      show: ({ ask, record }) =>
        h(MarkedParts, { task: { runner, record, selector, option }, label: 'app.manualSetMark' }, () =>
          tags(...describeMarkLook(ask)),
        ),
    },
    {
      step: 'Render',
      icon: mdiVideoOutline,
      label: 'app.videoSynthesis',
      show: ({ job, record }) =>
        lines(
          player(job.Render.file),
          h(ConfirmResult, { runner, record, step: 'RenderConfirm', label: 'app.confirmComplete' }),
        ),
    },
  ],
})
