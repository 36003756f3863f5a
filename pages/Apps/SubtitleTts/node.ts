/*
 * Makes the speaking of subtitles usable as a workflow node: an SRT file goes in and a sound comes
 * out. Both the file and the voice settings are required, and their keys match the runner's ask.
 */
import { mdiSubtitles } from '@mdi/js'
import { subtitleTts as runner } from './runner'
import { describeVoice } from '../../../app/workflow/describe'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

export const subtitleTtsNode = defineFunctionNode({
  runner,
  title: 'task.subtitleToAudio',
  description: 'app.subtitleTtsDesc',
  icon: mdiSubtitles,
  inputs: { Srt: { ask: 'srt', accept: ['srt'] } },
  settings: { soundGenerate: undefined },
  required: { srt: 'app.subtitleFileLabel', soundGenerate: 'workflow.soundGenerationService' },
  missing: 'workflow.paramErrorMissing',
  outputs: { Audio: { from: 'audio', accept: ['mp3', 'wav'] } },
  settingsTitle: 'subtitleTts.settings',
  // Only the voice is described, since the node has no other setting.
  describe: ({ soundGenerate }) => describeVoice(soundGenerate),
})
