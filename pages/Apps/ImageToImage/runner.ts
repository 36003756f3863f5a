/** A model makes a picture from another one and a prompt. */
import { imageToImageCall } from '../../../app/model/call'
import { defineGeneration } from '../../../app/model/defineGeneration'

export const imageToImage = defineGeneration('ImageToImage', 'imageToImage', 'image', imageToImageCall)
