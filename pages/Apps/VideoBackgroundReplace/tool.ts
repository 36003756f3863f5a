import { mdiCogOutline, mdiImageOutline, mdiVideoOutline, mdiWallpaper } from '@mdi/js'
import { videoBackgroundReplaceNode as node } from './node'
import { videoBackgroundReplace as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { colorTag, player, tags, videoTags } from '../../../app/tool/show'
import KeyingForm from './KeyingForm.vue'
import { describeKey, describeSize } from './keying'

export const videoBackgroundReplace = defineTool({
  runner,
  node,
  icon: mdiWallpaper,
  color: '#6d28d9',
  titleKey: 'app.videoBackgroundReplace',
  descriptionKey: 'app.videoBackgroundReplaceDesc',
  page: {
    title: 'app.videoBackgroundReplaceTitle',
    description: 'app.videoBackgroundReplaceDesc',
    guide: ['app.vbrStepSelect', 'app.vbrStepSetParams', 'app.vbrStepGenerateVideo'],
  },
  inputs: {
    video: { icon: mdiVideoOutline, label: 'app.vbrGreenVideo', accept: ['mp4'], missing: 'error.vbrSelectVideo' },
    image: {
      icon: mdiImageOutline,
      label: 'app.vbrBackgroundImage',
      accept: ['jpg', 'png', 'jpeg'],
      missing: 'error.vbrSelectImage',
    },
  },
  form: KeyingForm,
  card: [
    { step: 'Prepare', icon: mdiVideoOutline, label: 'app.vbrParseVideo', show: ({ job }) => videoTags(job.Prepare) },
    {
      icon: mdiCogOutline,
      label: 'app.vbrKeyConfig',
      show: ({ ask, job }) => [
        colorTag(ask.keyColor || '#00FF00'),
        tags(...describeKey(ask), describeSize(ask, job.Prepare)),
      ],
    },
    { step: 'Render', icon: mdiVideoOutline, label: 'app.vbrVideoRender', show: ({ job }) => player(job.Render.file) },
  ],
})
