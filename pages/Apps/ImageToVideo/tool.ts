import { mdiVideoImage } from '@mdi/js'
import ImagesSelector from '../../../app/components/media/ImagesSelector.vue'
import { imageToVideoNode as node } from './node'
import { imageToVideo as runner } from './runner'
import { defineGenerationTool, pictures, prompt } from '../../../app/tool/generation'

export const imageToVideo = defineGenerationTool('video', {
  runner,
  node,
  icon: mdiVideoImage,
  color: '#10b981',
  titleKey: 'model.img2video',
  descriptionKey: 'desc.img2video',
  page: {
    title: 'model.img2video',
    description: 'app.imageToVideoDesc',
    guide: ['app.selectLocalImage', 'app.inputPromptLabel', 'app.videoGeneration'],
  },
  inputs: {
    images: { ...pictures, control: ImagesSelector, start: [] },
    prompt: prompt('error.pleaseInputPrompt'),
  },
  model: {
    name: 'ImageToVideoForm',
    functionName: 'imageToVideo',
    icon: mdiVideoImage,
    title: 'app.imageToVideoConfig',
    model: 'app.imageToVideoModel',
    missing: { server: 'error.pleaseSelectImageToVideoModel', start: 'error.imageToVideoModelNotStarted' },
  },
})
