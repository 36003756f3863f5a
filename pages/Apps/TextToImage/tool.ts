/*
 * Describes the page that makes a picture from a prompt. The shared generation tool builds it from
 * the texts, the prompt field and the model settings given here. Separate messages cover a model
 * that was not chosen and one that is not started.
 */
import { mdiImageText } from '@mdi/js'
import { textToImageNode as node } from './node'
import { textToImage as runner } from './runner'
import { defineGenerationTool, prompt } from '../../../app/tool/generation'

export const textToImage = defineGenerationTool('image', {
  runner,
  node,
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
