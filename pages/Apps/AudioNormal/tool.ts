import { mdiCogOutline, mdiFileOutline, mdiTuneVariant, mdiVolumeHigh } from '@mdi/js'
import { translate } from '../../../app/lang'
import { audioNormalNode as node } from './node'
import { audioNormal as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { audioTags, player, tags, videoTags } from '../../../app/tool/show'

export const audioNormal = defineTool({
  runner,
  node,
  icon: mdiVolumeHigh,
  color: '#14b8a6',
  titleKey: 'app.audioNormal',
  descriptionKey: 'app.audioNormalDesc',
  page: {
    title: 'app.audioNormalTitle',
    description: 'app.audioNormalDesc',
    guide: ['app.stepSelectFile', 'app.stepSetNormalization', 'app.stepProcessFile'],
  },
  inputs: {
    file: {
      icon: mdiFileOutline,
      label: 'app.videoOrAudioFile',
      accept: ['mp4', 'avi', 'mov', 'mp3', 'wav', 'flac'],
      missing: 'error.selectFile',
    },
  },
  params: {
    normalizationPercentage: {
      type: 'slider',
      icon: mdiTuneVariant,
      label: 'app.normalizationLevel',
      caption: 'app.normalizationLevel',
      start: 100,
      unit: '%',
      presets: { '25%': 25, '50%': 50, '75%': 75, '100%': 100 },
      isValid: percentage => percentage >= 0 && percentage <= 100,
      invalid: 'error.validNormalizationPercentage',
    },
  },
  card: [
    {
      step: 'Prepare',
      icon: mdiFileOutline,
      label: 'app.parseFile',
      show: ({ job }) => [job.Prepare.isVideo && videoTags(job.Prepare), audioTags(job.Prepare)],
    },
    {
      step: 'Config',
      icon: mdiCogOutline,
      label: 'app.normalizationConfig',
      show: ({ ask }) => tags(`${translate('app.normalizationLevel')}: ${ask.normalizationPercentage}%`),
    },
    { step: 'Render', icon: mdiVolumeHigh, label: 'app.fileRender', show: ({ job }) => player(job.Render.file) },
  ],
  timeAtWorkOnly: true,
})
