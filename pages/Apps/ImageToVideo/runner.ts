/** A model makes a film from pictures and a prompt. */
import { imageToVideoCall } from '../../../app/model/call'
import { defineGeneration } from '../../../app/model/defineGeneration'

export const imageToVideo = defineGeneration('ImageToVideo', 'imageToVideo', 'video', imageToVideoCall)
