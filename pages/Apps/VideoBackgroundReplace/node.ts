import { mdiWallpaper } from '@mdi/js'
import { translate } from '../../../app/lang'
import { videoBackgroundReplace as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { describeKey, describeSize } from './keying'

export const videoBackgroundReplaceNode = defineFunctionNode({
  runner,
  title: 'workflow.vbrTitle',
  description: 'workflow.vbrDesc',
  icon: mdiWallpaper,
  inputs: { Video: { ask: 'video', accept: ['mp4'] }, Image: { ask: 'image', accept: ['jpg', 'png', 'jpeg'] } },
  settings: { imageMode: 'cover', keyColor: '#00FF00' },
  settingsWithZero: { similarity: 0.3, blend: 0.1, outputWidth: 0, outputHeight: 0 },
  required: { video: 'workflow.vbrVideo', image: 'workflow.vbrBackgroundImage' },
  missing: 'workflow.vbrErrorMissingParams',
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  settingsTitle: 'app.vbrSetParams',
  wide: true,
  describe: data => [
    translate(data.imageMode === 'contain' ? 'app.vbrModeContain' : 'app.vbrModeCover'),
    data.keyColor || '#00FF00',
    ...describeKey(data),
    describeSize(data),
  ],
})
