import { mdiCheck, mdiContentCut, mdiMicrophoneOutline, mdiVideoOutline } from '@mdi/js'
import { h } from 'vue'
import { translate } from '../../../app/lang'
import CutSentences from './CutSentences.vue'
import { modelRow } from '../../../app/speech/rows'
import SoundAsrForm from '../../../app/speech/SoundAsrForm.vue'
import { videoQuickCutNode as node } from './node'
import { videoQuickCut as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { joinForms } from '../../../app/tool/joinForms'
import { player, tags, videoTags } from '../../../app/tool/show'
import { videoInput } from '../../../app/tool/video'

export const videoQuickCut = defineTool({
  runner,
  node,
  icon: mdiContentCut,
  color: '#ef4444',
  titleKey: 'app.videoQuickCut',
  descriptionKey: 'app.videoQuickCutDesc',
  page: {
    title: 'app.videoQuickCutTitle',
    description: 'app.videoQuickCutDesc',
    guide: [
      'app.videoQuickCutStepSelectVideo',
      'app.videoQuickCutStepSpeechRecognition',
      'app.videoQuickCutStepConfirmEdit',
      'app.videoQuickCutStepGenerateVideo',
    ],
  },
  inputs: { video: videoInput },
  form: joinForms({ soundAsr: SoundAsrForm }),
  confirms: 'Confirm',
  card: [
    { step: 'ToAudio', icon: mdiVideoOutline, label: 'common.convertAudio', show: ({ job }) => videoTags(job.ToAudio) },
    {
      step: 'Asr',
      icon: mdiMicrophoneOutline,
      label: 'common.speechRecognition',
      show: ({ job }) => tags(translate('common.recognizedSegments', { count: job.Asr.records?.length ?? 0 })),
    },
    modelRow,
    {
      step: 'Confirm',
      icon: mdiCheck,
      label: 'common.confirmEdit',
      show: ({ record }) => h(CutSentences, { record }),
    },
    { step: 'Merge', icon: mdiVideoOutline, label: 'common.videoMerge', show: ({ job }) => player(job.Merge.file) },
  ],
})
