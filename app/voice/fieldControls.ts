/** The controls of form fields that choose a voice. */
import { defineAsyncComponent } from 'vue'
import type { Control } from '../server/fieldControls'

/**
 * The import runs when the component is first rendered, not when this module loads.
 */
const SpeakerSelector = defineAsyncComponent(() => import('./SpeakerSelector.vue'))
const SoundPromptSelector = defineAsyncComponent(() => import('./SoundPromptSelector.vue'))

/**
 * Each entry answers a component with its props; only `speaker` passes something on.
 */
export const voiceControls: Record<string, Control> = {
  speaker: ({ speakers }) => [SpeakerSelector, { speakers }],
  soundPromptId: () => [SoundPromptSelector, {}],
}
