/*
 * Describes the page that gives a video another voice, with one form joined from the settings for
 * recognition and for speech. The cards follow the job from the extracted sound to the finished
 * film, and the rows for the model and the voice stand between them. Two cards let the user step
 * in: the text can be corrected before it is spoken, and again once the film can be watched.
 * `agree` is passed as `drive` and can answer both pauses without a user.
 */
import {
  mdiAccountVoice,
  mdiMicrophoneOutline,
  mdiMicrophoneVariant,
  mdiMovieOpenOutline,
  mdiTextBoxCheckOutline,
  mdiVideoOutline,
  mdiWaveform,
} from '@mdi/js'
import { h } from 'vue'
import AudioPlayer from '../../../app/components/media/AudioPlayer.vue'
import ConfirmSpeech from './ConfirmSpeech.vue'
import ReplacedSpeech from './ReplacedSpeech.vue'
import { beginningOf, modelRow, voiceRow } from '../../../app/speech/rows'
import SoundAsrForm from '../../../app/speech/SoundAsrForm.vue'
import { soundReplaceNode as node } from './node'
import { agree, soundReplace as runner } from './runner'
import ConfirmResult from '../../../app/tool/ConfirmResult.vue'
import { defineTool } from '../../../app/tool/defineTool'
import { joinForms } from '../../../app/tool/joinForms'
import { player } from '../../../app/tool/show'
import SoundGenerateForm from '../../../app/voice/SoundGenerateForm.vue'

export const soundReplace = defineTool({
  runner,
  node,
  icon: mdiMicrophoneVariant,
  color: '#ec4899',
  titleKey: 'voice.replace',
  descriptionKey: 'desc.videoVoiceReplace',
  page: {
    title: 'voice.replace',
    description: 'desc.videoVoiceReplace',
    guide: ['soundReplace.extractAndRecognize', 'soundReplace.confirmText', 'soundReplace.synthesizeReplace'],
  },
  inputs: {
    video: {
      icon: mdiVideoOutline,
      label: 'media.video',
      accept: ['mp4'],
      missing: 'hint.selectVideoFile',
      gone: 'error.videoFileNotSelected',
    },
  },
  form: joinForms({ soundAsr: SoundAsrForm, soundGenerate: SoundGenerateForm }),
  drive: agree,
  downloads: { url: 'common.download', srt: 'download.subtitleFile' },
  card: [
    {
      step: 'ToAudio',
      icon: mdiWaveform,
      label: 'soundReplace.extractAudio',
      show: ({ job }) => h(AudioPlayer, { url: job.ToAudio.file, showWave: true }),
    },
    {
      step: 'SoundAsr',
      icon: mdiMicrophoneOutline,
      label: 'voice.recognition',
      show: ({ job }) => beginningOf(job.SoundAsr.records),
    },
    modelRow,
    {
      step: 'Confirm',
      icon: mdiTextBoxCheckOutline,
      label: 'soundReplace.reorderConfirm',
      // The user corrects the text while listening to the sound taken from the video. The step is
      // named here because this form also answers the pause of Confirm.
      show: ({ job, record }) => [
        beginningOf(job.Confirm.records),
        h(ConfirmSpeech, {
          record,
          recording: job.ToAudio.file,
          label: 'soundReplace.manualConfirmText',
          step: 'Confirm',
        }),
      ],
    },
    {
      step: 'SoundGenerate',
      icon: mdiAccountVoice,
      label: 'voice.synthesis',
      isLive: true,
      // Takes the whole record instead of the job's result, as the card is live while the voices
      // are still being made.
      show: ({ record }) => h(ReplacedSpeech, { record }),
    },
    voiceRow,
    {
      step: 'Combine',
      icon: mdiMovieOpenOutline,
      label: 'soundReplace.videoSynthesis',
      // The text can be changed once more, now against the finished film; a changed text makes
      // Combine send the task back to SoundGenerate. CombineConfirm has no card of its own, so its
      // confirmation is placed here.
      show: ({ job, record }) => [
        player(job.Combine.file),
        h(ConfirmSpeech, { record, recording: job.Combine.file, label: 'soundReplace.reverifyText' }),
        h(ConfirmResult, { runner, record, step: 'CombineConfirm', label: 'soundReplace.confirmComplete' }),
      ],
    },
  ],
})
