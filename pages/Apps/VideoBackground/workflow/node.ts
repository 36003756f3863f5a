import { mdiImageFilterHdr } from '@mdi/js'
import { translate } from '../../../../app/lang'
import { videoBackground as runner } from '../../../../app/task/runner/VideoBackground'
import { defineFunctionNode } from '../../../../app/workflow/functionNode'

export const videoBackgroundNode = defineFunctionNode({
  runner,
  title: 'workflow.videoBackgroundTitle',
  description: 'workflow.videoBackgroundDesc',
  icon: mdiImageFilterHdr,
  inputs: { Video: { ask: 'video', accept: ['mp4'] }, Image: { ask: 'image', accept: ['jpg', 'png', 'jpeg'] } },
  settings: {
    imageMode: 'cover',
    videoX: 0,
    videoY: 0,
    videoWidth: 100,
    videoHeight: 60,
    outputWidth: 1920,
    outputHeight: 1080,
    videoBorderWidth: 0,
    videoBorderColor: '#FFFFFF',
    videoBorderRadius: 0,
  },
  settingsWithZero: { videoBorderOpacity: 100 },
  required: { video: 'workflow.video', image: 'workflow.backgroundImage' },
  missing: 'workflow.errorMissingParams',
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ imageMode, ...layout }) => [
    `${translate('app.imageModeValue')} ${translate(imageMode === 'cover' ? 'app.modeCover' : 'app.modeContain')}`,
    translate('app.videoPositionValue', { x: layout.videoX!, y: layout.videoY! }),
    translate('app.videoSizeValue', { x: layout.videoWidth!, y: layout.videoHeight! }),
    translate('app.imageSizeValue', { x: layout.outputWidth!, y: layout.outputHeight! }),
    translate('app.borderWidthValue', { value: layout.videoBorderWidth! }),
    translate('app.borderColorValue', { value: layout.videoBorderColor! }),
    translate('app.borderOpacityValue', { value: layout.videoBorderOpacity! }),
    translate('app.borderRadiusValue', { value: layout.videoBorderRadius! }),
  ],
})
