/*
 * Describes the page that makes a film from a prompt. It is built by the same helper as the page
 * for pictures, with 'video' as the kind. The function name must stay the one that the workflow
 * node uses, too.
 */
import { mdiVideoOutline } from '@mdi/js'
import { textToVideoNode as node } from './node'
import { textToVideo as runner } from './runner'
import { defineGenerationTool, prompt } from '../../../app/tool/generation'

export const textToVideo = defineGenerationTool('video', {
  runner,
  node,
  icon: mdiVideoOutline,
  color: '#8b5cf6',
  titleKey: 'model.txt2video',
  descriptionKey: 'desc.txt2video',
  page: {
    title: 'model.txt2video',
    description: 'app.textToVideoDesc',
    guide: ['app.inputPromptLabel', 'app.videoGeneration'],
  },
  inputs: { prompt: prompt('error.pleaseInputText') },
  model: {
    name: 'TextToVideoForm',
    functionName: 'textToVideo',
    icon: mdiVideoOutline,
    title: 'app.textToVideoConfig',
    model: 'app.textToVideoModel',
    missing: { server: 'error.pleaseSelectTextToVideoModel', start: 'error.textToVideoModelNotStarted' },
  },
})
