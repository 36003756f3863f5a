import { mdiConsole, mdiFileOutline, mdiPlayOutline } from '@mdi/js'
import { h } from 'vue'
import { translate } from '../../../app/lang'
import { ffmpegNode as node } from './node'
import { ffmpeg as runner, numbers, type InputName } from './runner'
import { defineTool, type ToolInput } from '../../../app/tool/defineTool'
import { player } from '../../../app/tool/show'
import CommandForm from './CommandForm.vue'
import PreparedCommand from './PreparedCommand.vue'

const input = (i: number): ToolInput => ({
  icon: mdiFileOutline,
  label: () => translate('app.inputFileTooltip', { i }),
  caption: () => translate('app.inputFileLabel', { i }),
  accept: ['mp4', 'mp3', 'wav'],
})

export const ffmpeg = defineTool({
  runner,
  node,
  icon: mdiConsole,
  color: '#374151',
  titleKey: 'app.ffmpeg',
  descriptionKey: 'app.ffmpegDesc',
  page: {
    title: 'app.ffmpegTitle',
    description: 'app.ffmpegDesc',
    guide: ['app.stepInputFile', 'app.stepWriteCommand', 'app.stepExecute'],
  },
  inputs: Object.fromEntries(numbers.map(i => [`input${i}`, input(i)])) as Record<InputName, ToolInput>,
  form: CommandForm,
  taskTitle: () => `FFmpeg-${Date.now()}`,
  card: [
    {
      step: 'Prepare',
      icon: mdiFileOutline,
      label: 'app.prepareFiles',
      show: ({ job }) => h(PreparedCommand, { prepared: job.Prepare }),
    },
    {
      step: 'Execute',
      icon: mdiPlayOutline,
      label: 'app.stepExecute',
      show: ({ job }) => Object.values(job.Prepare.outputsMap).map(player),
    },
  ],
  downloads: Object.fromEntries(numbers.map(i => [`output${i}`, () => translate('app.outputFileLabel', { i })])),
})
