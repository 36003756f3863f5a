/*
 * Offers the making of films from a prompt as a workflow node, using the same runner as the page.
 */
import { mdiImageText } from '@mdi/js'
import { textToVideo as runner } from './runner'
import { defineGenerationNode } from '../../../app/workflow/generationNode'

export const textToVideoNode = defineGenerationNode({
  runner,
  functionName: 'textToVideo',
  title: 'model.txt2video',
  description: 'app.textToVideoDesc',
  icon: mdiImageText,
  settingsTitle: 'app.textToVideoSettings',
  makes: 'Video',
})
