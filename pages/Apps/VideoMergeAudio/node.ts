import { mdiMusicNotePlus } from '@mdi/js'
import { translate, type TextKey } from '../../../app/lang'
import { usualSound, videoMergeAudio as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'

const tell = (label: TextKey, value: string | number | undefined, unit = '') =>
  `${translate(label)} ${value === undefined ? translate('common.notConfigured') : `${value}${unit}`}`

export const videoMergeAudioNode = defineFunctionNode({
  runner,
  title: 'workflow.videoMergeAudioTitle',
  description: 'workflow.videoMergeAudioDesc',
  icon: mdiMusicNotePlus,
  inputs: { Video: { ask: 'video', accept: ['mp4'] }, Audio: { ask: 'audio', accept: ['mp3', 'wav'] } },
  settings: { volume: 1, loopAudio: false, fadeInTime: 0, fadeOutTime: 0 },
  untouched: usualSound,
  required: { video: 'error.videoParamError', audio: 'error.audioParamError' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  describe: ({ volume, loopAudio, fadeInTime, fadeOutTime }) => [
    tell('common.volume', volume, '%'),
    tell('common.loopAudio', loopAudio === undefined ? undefined : translate(loopAudio ? 'common.yes' : 'common.no')),
    tell('common.fadeIn', fadeInTime, 'ms'),
    tell('common.fadeOut', fadeOutTime, 'ms'),
  ],
})
