import { mdiImageText } from '@mdi/js'
import { textToImage as runner } from '../../../app/model/generation'
import { defineGenerationTool, prompt } from '../../../app/tool/generation'

export const textToImage = defineGenerationTool('image', {
  runner,
  icon: mdiImageText,
  color: '#3b82f6',
  titleKey: 'model.txt2img',
  descriptionKey: 'desc.txt2img',
  page: {
    title: 'model.txt2img',
    description: 'app.textToImageDesc',
    guide: ['app.inputPromptLabel', 'app.imageGeneration'],
  },
  inputs: { prompt: prompt('error.pleaseInputText') },
  model: {
    name: 'TextToImageForm',
    functionName: 'textToImage',
    icon: mdiImageText,
    title: 'app.textToImageConfig',
    model: 'app.textToImageModel',
    missing: { server: 'error.pleaseSelectTextToImageModel', start: 'error.textToImageModelNotStarted' },
  },
})
