import { mdiZipBox } from '@mdi/js'
import { videoCompress as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { describeCompression } from './describe'

export const videoCompressNode = defineFunctionNode({
  runner,
  title: 'workflow.videoCompressTitle',
  description: 'workflow.videoCompressDesc',
  icon: mdiZipBox,
  inputs: { Video: { ask: 'file', accept: ['mp4', 'avi', 'mov', 'mkv', 'wmv'] } },
  settings: { codec: 'libx264', resolution: '1920x1080' },
  settingsWithZero: { compressionLevel: 50 },
  required: { file: 'workflow.errorFileParam' },
  outputs: { Video: { from: 'file', accept: ['mp4'] } },
  settingsTitle: 'app.videoCompressTitle',
  describe: describeCompression,
})
