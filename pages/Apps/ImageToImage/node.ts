import { mdiImageFilterNone } from '@mdi/js'
import { imageToImage as runner } from './runner'
import { defineGenerationNode } from '../../../app/workflow/generationNode'

export const imageToImageNode = defineGenerationNode({
  runner,
  functionName: 'imageToImage',
  title: 'model.img2img',
  description: 'app.imageToImageDesc',
  icon: mdiImageFilterNone,
  settingsTitle: 'app.imageToImageSettings',
  makes: 'Image',
  picture: 'image',
})
