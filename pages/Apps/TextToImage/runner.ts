/** A model makes a picture from a prompt. */
import { textToImageCall } from '../../../app/model/call'
import { defineGeneration } from '../../../app/model/defineGeneration'

export const textToImage = defineGeneration('TextToImage', 'textToImage', 'image', textToImageCall)
