/*
 * Makes the voice replacement usable as a workflow node: a video goes in, and the new video and
 * its subtitles come out. The keys in `required` match the fields of the runner's ask.
 */
import { mdiMicrophoneVariant } from '@mdi/js'
import { soundReplace as runner } from './runner'
import { describeModel, describeVoice } from '../../../app/workflow/describe'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const soundReplaceNode = defineFunctionNode({
  runner,
  title: 'voice.replace',
  description: 'desc.videoVoiceReplace',
  icon: mdiMicrophoneVariant,
  inputs: { Video: { ask: 'video', accept: ['mp4'] } },
  settings: { soundAsr: undefined, soundGenerate: undefined },
  required: {
    video: 'media.video',
    soundAsr: 'workflow.soundRecognitionService',
    soundGenerate: 'workflow.soundGenerationService',
  },
  missing: 'workflow.paramErrorMissing',
  outputs: { Video: { from: 'video', accept: ['mp4'] }, Srt: { from: 'srt', accept: ['srt'] } },
  settingsTitle: 'voice.replaceConfig',
  // Joins the lines of both services into one list, recognition first.
  describe: ({ soundAsr, soundGenerate }) => [...describeModel(soundAsr), ...describeVoice(soundGenerate)],
})
