import { mdiImageFilterNone } from '@mdi/js'
import { imageToVideo as runner } from './runner'
import { defineGenerationNode } from '../../../app/workflow/generationNode'

export const imageToVideoNode = defineGenerationNode({
  runner,
  functionName: 'imageToVideo',
  title: 'model.img2video',
  description: 'app.imageToVideoDesc',
  icon: mdiImageFilterNone,
  settingsTitle: 'app.imageToVideoSettings',
  makes: 'Video',
  picture: 'images',
})
