/*
 * Makes the video background usable as a workflow node that takes a video and a picture and gives
 * a video. The runner supplies the usual layout, and the node sums up its values in translated
 * lines. Values that are not set yet appear as a dash.
 */
import { mdiImageFilterHdr } from '@mdi/js'
import { translate, type TextKey } from '../../../app/lang'
import { usualLayout, videoBackground as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

/** A new node has no values yet. */
const tell = (label: TextKey, values: Record<string, string | number | undefined>) =>
  translate(label, Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value ?? '–'])))

/**
 * The numbers in `settings` are not the usual layout: `videoWidth` is 100 there but 1728 in
 * `usualLayout`, which is passed separately as `untouched`.
 */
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
  untouched: usualLayout,
  required: { video: 'workflow.video', image: 'workflow.backgroundImage' },
  missing: 'workflow.errorMissingParams',
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  settingsTitle: 'app.setParams',
  wide: true,
  // Any mode but 'cover' reads as contain, even one that is not set. In the other lines a 0 stays
  // 0, as only a missing value becomes a dash.
  describe: ({ imageMode, ...layout }) => [
    `${translate('app.imageModeValue')} ${translate(imageMode === 'cover' ? 'app.modeCover' : 'app.modeContain')}`,
    tell('app.videoPositionValue', { x: layout.videoX, y: layout.videoY }),
    tell('app.videoSizeValue', { x: layout.videoWidth, y: layout.videoHeight }),
    tell('app.imageSizeValue', { x: layout.outputWidth, y: layout.outputHeight }),
    tell('app.borderWidthValue', { value: layout.videoBorderWidth }),
    tell('app.borderColorValue', { value: layout.videoBorderColor }),
    tell('app.borderOpacityValue', { value: layout.videoBorderOpacity }),
    tell('app.borderRadiusValue', { value: layout.videoBorderRadius }),
  ],
})
