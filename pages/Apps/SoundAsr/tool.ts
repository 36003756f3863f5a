/*
 * Registers speech recognition as a page of its own, which one component draws, and takes its name
 * from the runner's `biz`.
 */
import { mdiMicrophoneOutline } from '@mdi/js'
import { h } from 'vue'
import SoundAsr from './SoundAsr.vue'
import type { OwnPage } from '../../../app/tool/defineTool'
import { soundAsr as runner } from './runner'

export const soundAsr: OwnPage = {
  name: runner.biz,
  runner,
  icon: mdiMicrophoneOutline,
  color: '#f59e0b',
  titleKey: 'voice.recognition',
  descriptionKey: 'desc.recognitionEdit',
  content: () => h(SoundAsr),
}
