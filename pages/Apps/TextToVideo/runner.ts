/** A model makes a film from a prompt. */
import { textToVideoCall } from '../../../app/model/call'
import { defineGeneration } from '../../../app/model/defineGeneration'

export const textToVideo = defineGeneration('TextToVideo', 'textToVideo', 'video', textToVideoCall)
