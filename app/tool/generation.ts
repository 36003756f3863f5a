/** The tools in which a model makes a picture or a film from a prompt. Beside the prompt they differ in little. */
import { mdiImageOutline, mdiServerOutline, mdiText, mdiVideoOutline } from '@mdi/js'
import { h } from 'vue'
import ImagePreviewBox from '../components/media/ImagePreviewBox.vue'
import VideoPreviewBox from '../components/media/VideoPreviewBox.vue'
import ServerNameVersion from '../components/task/ServerNameVersion.vue'
import TextTruncateView from '../components/TextTruncateView.vue'
import type { ModelFormValue } from '../model/value'
import ParamFormView from '../server/ParamFormView.vue'
import type { CardRow, Tool, ToolInput } from './defineTool'
import TextArea from './TextArea.vue'

/** What a model can be given to look at. */
export const pictures = {
  icon: mdiImageOutline,
  label: 'hint.inputInputImage',
  accept: ['png', 'jpg', 'jpeg'],
  missing: 'error.pleaseSelectImage',
  gone: 'error.imageFileNotSelected',
} as const

export const prompt = (missing: ToolInput['missing']): ToolInput => ({
  icon: mdiText,
  label: 'hint.inputPrompt',
  placeholder: 'hint.inputPrompt',
  control: TextArea,
  missing,
})

type Generation = Omit<Tool, 'name' | 'card' | 'taskTitle'> & Required<Pick<Tool, 'model'>>

export function defineGenerationTool(media: 'image' | 'video', tool: Generation): Tool {
  const picture = (url: string) => h(ImagePreviewBox, { url, key: url })
  const card: CardRow<any, any>[] = [
    {
      step: 'Prepare',
      icon: mdiText,
      label: media === 'image' ? 'app.processImage' : 'app.processVideo',
      show: ({ ask }) => [
        h(TextTruncateView, { text: ask.prompt, style: 'width: 100%' }),
        [ask.image ?? ask.images ?? []].flat().map(picture),
      ],
    },
    {
      step: 'Generate',
      icon: media === 'image' ? mdiImageOutline : mdiVideoOutline,
      label: media === 'image' ? 'app.imageGeneration' : 'app.videoGeneration',
      show: ({ job: { Generate } }) =>
        media === 'image' ? picture(Generate.image) : h(VideoPreviewBox, { url: Generate.video }),
    },
    {
      icon: mdiServerOutline,
      label: tool.model.model,
      show: ({ ask }) => modelTags(ask[tool.model.functionName]),
    },
  ]
  const taskTitle = ({ prompt }: { prompt: string }) => `${[...prompt].slice(0, 20).join('')}...`
  return { ...tool, name: tool.runner.biz, params: {}, card, taskTitle }
}

/** The server that was asked, and with what. */
const modelTags = (value?: ModelFormValue) =>
  value && [value.serverTitle && h(ServerNameVersion, { record: value }), h(ParamFormView, { param: value.param })]
