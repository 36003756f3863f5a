import { mdiMicrophoneOutline } from '@mdi/js'
import { h } from 'vue'
import SoundAsr from '../../../app/speech/SoundAsr.vue'
import type { OwnPage } from '../../../app/tool/defineTool'

export const soundAsr: OwnPage = {
  name: 'SoundAsr',
  icon: mdiMicrophoneOutline,
  color: '#f59e0b',
  titleKey: 'voice.recognition',
  descriptionKey: 'desc.recognitionEdit',
  content: () => h(SoundAsr),
}
