import {
  mdiArrowDown,
  mdiArrowUp,
  mdiFileMusicOutline,
  mdiMusicNotePlus,
  mdiRepeat,
  mdiVideoOutline,
  mdiVolumeHigh,
} from '@mdi/js'
import { h } from 'vue'
import AudioInfo from '../../../app/components/media/AudioInfo.vue'
import VideoInfo from '../../../app/components/media/VideoInfo.vue'
import { translate, type TextKey } from '../../../app/lang'
import { videoMergeAudioNode as node } from './node'
import { usualSound, videoMergeAudio as runner } from './runner'
import { defineTool, type ToolParam } from '../../../app/tool/defineTool'
import { lines, tags } from '../../../app/tool/show'
import { renderedVideo, videoInput } from '../../../app/tool/video'

const fade = (icon: string, label: TextKey, start: number, invalid: TextKey): ToolParam<number> => ({
  type: 'inputNumber',
  icon,
  label,
  caption: label,
  start,
  min: 0,
  step: 100,
  precision: 0,
  unit: 'ms',
  isValid: time => time >= 0,
  invalid,
})

export const videoMergeAudio = defineTool({
  runner,
  node,
  icon: mdiMusicNotePlus,
  color: '#7c3aed',
  titleKey: 'app.videoMergeAudio',
  descriptionKey: 'app.videoMergeAudioDesc',
  page: {
    title: 'app.videoMergeAudioTitle',
    description: 'app.videoMergeAudioDesc',
    guide: [
      'app.videoMergeAudioStepSelectFile',
      'app.videoMergeAudioStepSetVolume',
      'app.videoMergeAudioStepMergeProcess',
    ],
  },
  inputs: {
    video: videoInput,
    audio: {
      icon: mdiFileMusicOutline,
      label: 'common.audioFile',
      accept: ['mp3', 'wav'],
      missing: 'error.selectAudioFile2',
    },
  },
  params: {
    volume: {
      type: 'slider',
      icon: mdiVolumeHigh,
      label: 'common.volume',
      caption: 'common.volume',
      start: usualSound.volume,
      min: 1,
      max: 500,
      unit: '%',
      presets: Object.fromEntries([10, 20, 30, 40, 50, 75, 100, 200, 500].map(volume => [`${volume}%`, volume])),
      isValid: volume => volume > 0,
      invalid: 'error.validAudioVolume',
    },
    loopAudio: {
      type: 'switch',
      icon: mdiRepeat,
      label: 'common.loopAudio',
      caption: 'common.loopAudio',
      start: usualSound.loopAudio,
    },
    fadeInTime: fade(mdiArrowUp, 'common.fadeIn', usualSound.fadeInTime, 'error.validFadeInTime'),
    fadeOutTime: fade(mdiArrowDown, 'common.fadeOut', usualSound.fadeOutTime, 'error.validFadeOutTime'),
  },
  card: [
    {
      step: 'Prepare',
      icon: mdiVideoOutline,
      label: 'common.parseVideo',
      show: ({ job }) => lines(h(VideoInfo, { data: job.Prepare }), h(AudioInfo, { data: job.Prepare })),
    },
    {
      step: 'Config',
      icon: mdiVolumeHigh,
      label: 'media.volumeSettings',
      show: ({ ask }) =>
        tags(
          `${translate('common.volume')} ${ask.volume}%`,
          `${translate('common.loopAudio')} ${translate(ask.loopAudio ? 'common.yes' : 'common.no')}`,
        ),
    },
    renderedVideo,
  ],
})
