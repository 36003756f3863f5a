import { mdiCogOutline, mdiImageFilterHdr, mdiImageOutline, mdiVideoOutline } from '@mdi/js'
import { translate } from '../../../app/lang'
import { areaFor } from './area'
import { videoBackgroundNode as node } from './node'
import { usualLayout, videoBackground as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { player, tags, videoTags } from '../../../app/tool/show'
import BackgroundForm from './BackgroundForm.vue'

const modes: Record<string, () => string> = {
  cover: () => translate('app.modeCover'),
  contain: () => translate('app.modeContainItem'),
}

export const videoBackground = defineTool({
  runner,
  node,
  icon: mdiImageFilterHdr,
  color: '#22c55e',
  titleKey: 'app.videoBackground',
  descriptionKey: 'app.videoBackgroundDesc',
  page: {
    title: 'app.videoBackgroundTitle',
    description: 'app.videoBackgroundDesc',
    guide: ['app.stepSelectVideoAndImage', 'app.stepSetParams', 'app.stepGenerateVideo'],
  },
  inputs: {
    video: { icon: mdiVideoOutline, label: 'app.videoFile', accept: ['mp4'], missing: 'error.selectVideoFile' },
    image: {
      icon: mdiImageOutline,
      label: 'app.backgroundImage',
      accept: ['jpg', 'png', 'jpeg'],
      missing: 'error.selectBackgroundImage',
    },
  },
  form: BackgroundForm,
  usual: async given => ({ ...usualLayout, ...(await areaFor(given.video, { ...usualLayout, ...given })) }),
  card: [
    { step: 'Prepare', icon: mdiVideoOutline, label: 'app.parseVideo', show: ({ job }) => videoTags(job.Prepare) },
    {
      icon: mdiCogOutline,
      label: 'app.backgroundConfig',
      show: ({ ask }) => tags(modes[ask.imageMode]?.() ?? ask.imageMode, `${ask.outputWidth}x${ask.outputHeight}`),
    },
    { step: 'Render', icon: mdiVideoOutline, label: 'app.videoRender', show: ({ job }) => player(job.Render.file) },
  ],
})
