/*
 * Offers the making of pictures from a prompt as a workflow node, using the same runner as the
 * page.
 */
import { mdiImageText } from '@mdi/js'
import { textToImage as runner } from './runner'
import { defineGenerationNode } from '../../../app/workflow/generationNode'

export const textToImageNode = defineGenerationNode({
  runner,
  functionName: 'textToImage',
  title: 'model.txt2img',
  description: 'app.textToImageDesc',
  icon: mdiImageText,
  settingsTitle: 'app.textToImageSettings',
  makes: 'Image',
})
