import { mdiTransfer } from '@mdi/js'
import { mediaFormatConvert as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { describeFormat } from './format'

const made = ['mp4', 'mov', 'avi', 'mkv', 'webm', 'mp3', 'wav', 'aac', 'flac', 'ogg']

export const mediaFormatConvertNode = defineFunctionNode({
  runner,
  title: 'workflow.mediaFormatTitle',
  description: 'workflow.mediaFormatDesc',
  icon: mdiTransfer,
  inputs: { Value: { ask: 'media', accept: [...made, 'flv'] } },
  settings: {
    targetFormat: 'mp4',
    videoCodec: 'libx264',
    audioCodec: 'aac',
    videoBitrate: 0,
    audioBitrate: 0,
    lossless: false,
  },
  required: { media: 'workflow.errorMissingMedia' },
  outputs: { Value: { from: 'media', accept: made } },
  settingsTitle: 'app.mediaFormatTitle',
  describe: describeFormat,
})
