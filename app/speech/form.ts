/** The form for the model that recognises speech. */
import { mdiMicrophoneOutline } from '@mdi/js'
import type { ModelFormDefinition } from '../model/form'

/**
 * `missing` tells two cases apart: no model is selected, or the selected one has not been started.
 */
export const soundAsrForm: ModelFormDefinition = {
  name: 'SoundAsrForm',
  functionName: 'asr',
  icon: mdiMicrophoneOutline,
  title: 'voice.recognitionConfig',
  model: 'voice.recognitionModel',
  missing: { server: 'hint.selectRecognitionModel', start: 'error.recognitionModelNotStarted' },
}
