/*
 * Describes the page that speaks a subtitle file, with the voice as its only settings. The cards
 * follow the three steps of the runner: the parsed cues, the texts as they are spoken, and the
 * mixed sound in a player. No step of this runner pauses for an answer, so no card holds a form to
 * confirm, and the job runs from the file to the sound by itself.
 */
import { mdiSubtitles, mdiSubtitlesOutline, mdiTextLong, mdiWaveform } from '@mdi/js'
import { beginningOf, spokenTexts, voiceRow } from '../../../app/speech/rows'
import { subtitleTtsNode as node } from './node'
import { subtitleTts as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { joinForms } from '../../../app/tool/joinForms'
import { player } from '../../../app/tool/show'
import SoundGenerateForm from '../../../app/voice/SoundGenerateForm.vue'

export const subtitleTts = defineTool({
  runner,
  node,
  icon: mdiSubtitles,
  color: '#8b5cf6',
  titleKey: 'task.subtitleToAudio',
  descriptionKey: 'desc.subtitleToAudio',
  page: {
    title: 'task.subtitleToAudio',
    description: 'app.subtitleTtsDesc',
    guide: ['app.subtitleParseLabel', 'app.audioSynthesis'],
  },
  inputs: {
    srt: {
      icon: mdiSubtitlesOutline,
      label: 'hint.selectSrtFile',
      accept: ['srt'],
      missing: 'error.pleaseSelectSubtitleFile',
      gone: 'error.subtitleFileNotSelected',
    },
  },
  form: joinForms({ soundGenerate: SoundGenerateForm }),
  timeAtWorkOnly: true,
  card: [
    {
      step: 'ParseSrt',
      icon: mdiTextLong,
      label: 'subtitleTts.parseSubtitle',
      // Shows the cues as they were parsed, so a wrong file can be noticed before the speaking is
      // done.
      show: ({ job }) => beginningOf(job.ParseSrt.records),
    },
    { step: 'SoundGenerate', icon: mdiWaveform, label: 'subtitleTts.audioSynthesis', isLive: true, show: spokenTexts },
    voiceRow,
    {
      step: 'Combine',
      icon: mdiWaveform,
      label: 'subtitleTts.synthesizedAudio',
      show: ({ job }) => player(job.Combine.audio),
    },
  ],
})
