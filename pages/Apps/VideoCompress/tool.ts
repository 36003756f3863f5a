import { mdiAspectRatio, mdiCogOutline, mdiMovieOpenOutline, mdiVideoOutline, mdiZipBox } from '@mdi/js'
import { videoCompressNode as node } from './node'
import { videoCompress as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { player, tags, videoTags } from '../../../app/tool/show'
import { describeCompression } from './describe'

const size = (value: string, shape: string) => ({ value, label: () => `${value} (${shape})` })

export const videoCompress = defineTool({
  runner,
  node,
  icon: mdiZipBox,
  color: '#78716c',
  titleKey: 'app.videoCompress',
  descriptionKey: 'app.videoCompressDesc',
  page: {
    title: 'app.videoCompressTitle',
    description: 'app.videoCompressDesc',
    guide: ['app.stepSelectFile', 'app.stepSetCompressParams', 'app.stepProcessFile'],
  },
  inputs: {
    file: {
      icon: mdiVideoOutline,
      label: 'app.videoFile',
      accept: ['mp4', 'avi', 'mov', 'mkv', 'wmv'],
      missing: 'error.selectFile',
    },
  },
  params: {
    codec: {
      type: 'select',
      icon: mdiMovieOpenOutline,
      label: 'app.videoCodec',
      caption: 'app.codec',
      start: 'libx264',
      options: [
        { value: 'libx264', label: () => 'H.264' },
        { value: 'libx265', label: () => 'H.265' },
      ],
    },
    resolution: {
      type: 'select',
      icon: mdiAspectRatio,
      label: 'app.outputResolution',
      caption: 'app.resolution',
      start: '1920x1080',
      options: [
        size('1920x1080', '16:9'),
        size('1280x720', '16:9'),
        size('1080x1920', '9:16'),
        size('720x1280', '9:16'),
      ],
    },
    compressionLevel: {
      type: 'slider',
      icon: mdiZipBox,
      label: 'app.compressionLevel',
      caption: 'app.compressionLevel',
      start: 50,
      unit: '%',
      isValid: level => level >= 0 && level <= 100,
      invalid: 'error.validCompressionLevel',
    },
  },
  card: [
    { step: 'Prepare', icon: mdiVideoOutline, label: 'app.parseFile', show: ({ job }) => videoTags(job.Prepare) },
    {
      step: 'Compress',
      icon: mdiCogOutline,
      label: 'app.compressConfig',
      show: ({ ask }) => tags(...describeCompression(ask)),
    },
    { step: 'Compress', icon: mdiZipBox, label: 'app.compressDone', show: ({ job }) => player(job.Compress.file) },
  ],
  timeAtWorkOnly: true,
})
