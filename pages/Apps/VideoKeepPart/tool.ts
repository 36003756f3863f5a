import { mdiCogOutline, mdiContentCut, mdiMovieOpenOutline, mdiScissorsCutting, mdiVideoOutline } from '@mdi/js'
import { ElButton } from 'element-plus'
import { h } from 'vue'
import { translate } from '../../../app/lang'
import { videoKeepPartNode as node } from './node'
import { videoKeepPart as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import MarkedParts from '../../../app/tool/MarkedParts.vue'
import { markParts } from '../../../app/tool/markParts'
import { player, tags, videoTags } from '../../../app/tool/show'
import { timeRangeSelector as selector } from '../../../app/video-editor/selection'

const actions = { remove: 'app.removeSelectedSegments', keep: 'app.keepSelectedSegments' } as const

export const videoKeepPart = defineTool({
  runner,
  node,
  icon: mdiScissorsCutting,
  color: '#64748b',
  titleKey: 'app.videoKeepPart',
  descriptionKey: 'app.videoKeepPartDesc',
  page: {
    title: 'app.videoKeepPartTitle',
    description: 'app.videoKeepPartDesc',
    guide: ['app.stepSelectVideo', 'app.stepSelectSegment', 'app.stepGenerateVideo'],
  },
  inputs: {
    video: { icon: mdiVideoOutline, label: 'app.videoFile', accept: ['mp4'], missing: 'error.selectVideoFile' },
  },
  params: {
    action: {
      type: 'radio',
      icon: mdiCogOutline,
      label: 'app.actionType',
      start: 'remove',
      options: Object.entries(actions).map(([value, label]) => ({ value: value as keyof typeof actions, label })),
      isValid: action => !!action,
      invalid: 'error.selectActionType',
    },
  },
  action: ({ record }) =>
    record.status === 'pause' &&
    record.jobResult.step === 'Config' &&
    h(ElButton, { type: 'primary', size: 'small', onClick: () => markParts({ runner, record, selector }) }, () =>
      translate('app.selectSegments'),
    ),
  card: [
    {
      step: 'Prepare',
      icon: mdiVideoOutline,
      label: 'app.analyzeVideo',
      show: ({ ask, job }) => [videoTags(job.Prepare), ...tags(translate(actions[ask.action] ?? actions.remove))],
    },
    {
      step: 'Config',
      icon: mdiContentCut,
      label: 'app.configSegments',
      show: ({ record }) => h(MarkedParts, { task: { runner, record, selector }, label: 'app.manualSelectSegments' }),
    },
    {
      step: 'Render',
      icon: mdiMovieOpenOutline,
      label: 'app.renderVideo',
      show: ({ job }) => player(job.Render.file),
    },
  ],
})
