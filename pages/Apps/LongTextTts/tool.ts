import { mdiMusicBoxMultipleOutline, mdiTextLong, mdiWaveform } from '@mdi/js'
import { h } from 'vue'
import TextTruncateView from '../../../app/components/TextTruncateView.vue'
import { longTextTtsNode as node } from './node'
import { longTextTts as runner } from './runner'
import { spokenTexts, voiceRow } from '../../../app/speech/rows'
import { defineTool } from '../../../app/tool/defineTool'
import { joinForms } from '../../../app/tool/joinForms'
import { player } from '../../../app/tool/show'
import TextArea from '../../../app/tool/TextArea.vue'
import SoundGenerateForm from '../../../app/voice/SoundGenerateForm.vue'

export const longTextTts = defineTool({
  runner,
  node,
  icon: mdiWaveform,
  color: '#6366f1',
  titleKey: 'task.longTextToAudio',
  descriptionKey: 'desc.longTextToAudio',
  page: {
    title: 'app.longTextTts',
    description: 'app.longTextTtsDesc',
    guide: ['app.splitText', 'app.audioSynthesis', 'app.mergeAudio'],
  },
  inputs: {
    text: {
      icon: mdiTextLong,
      label: 'app.longTextLabel',
      control: (props: object) => h(TextArea, { ...props, minRows: 6, maxRows: 20 }),
      placeholder: 'app.inputLongTextPlaceholder',
      missing: 'app.inputLongText',
    },
  },
  form: joinForms({ soundGenerate: SoundGenerateForm }),
  formFirst: true,
  taskTitle: ({ text }) => `${text.slice(0, 20)}...`,
  card: [
    {
      step: 'SplitText',
      icon: mdiTextLong,
      label: 'app.splitText',
      show: ({ ask }) => h(TextTruncateView, { text: ask.text, copyable: false }),
    },
    { step: 'SoundGenerate', icon: mdiWaveform, label: 'app.audioSynthesis', isLive: true, show: spokenTexts },
    voiceRow,
    {
      step: 'Combine',
      icon: mdiMusicBoxMultipleOutline,
      label: 'app.mergeAudio',
      show: ({ job }) => player(job.Combine.audio),
    },
  ],
})
