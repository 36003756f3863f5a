import { mdiImageFilterNone } from '@mdi/js'
import ImageSelector from '../../../app/components/media/ImageSelector.vue'
import { imageToImageNode as node } from './node'
import { imageToImage as runner } from './runner'
import { defineGenerationTool, pictures, prompt } from '../../../app/tool/generation'

export const imageToImage = defineGenerationTool('image', {
  runner,
  node,
  icon: mdiImageFilterNone,
  color: '#06b6d4',
  titleKey: 'model.img2img',
  descriptionKey: 'desc.img2img',
  page: {
    title: 'model.img2img',
    description: 'app.imageToImageDesc',
    guide: ['app.selectLocalImage', 'app.inputPromptLabel', 'app.imageGeneration'],
  },
  inputs: {
    image: { ...pictures, control: ImageSelector },
    prompt: prompt('error.pleaseInputPrompt'),
  },
  model: {
    name: 'ImageToImageForm',
    functionName: 'imageToImage',
    icon: mdiImageFilterNone,
    title: 'app.imageToImageConfig',
    model: 'app.imageToImageModel',
    missing: { server: 'error.pleaseSelectImageToImageModel', start: 'error.imageToImageModelNotStarted' },
  },
})
