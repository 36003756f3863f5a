/** What the rows of task cards show. */
import { h } from 'vue'
import AudioInfo from '../components/media/AudioInfo.vue'
import AudioPlayer from '../components/media/AudioPlayer.vue'
import VideoInfo from '../components/media/VideoInfo.vue'
import VideoPreviewBox from '../components/media/VideoPreviewBox.vue'
import type { AudioProbe, VideoProbe } from '../task/ffmpeg/probe'

export const videoTags = (data: VideoProbe) => h(VideoInfo, { data })

export const audioTags = ({ duration, channels, sampleRate }: AudioProbe) =>
  h(AudioInfo, { data: { audioDuration: duration, audioChannels: channels, audioSampleRate: sampleRate } })

export const tags = (...texts: string[]) => texts.map(text => h('span', { class: 'tag', key: text }, text))

export const video = (url: string) => h(VideoPreviewBox, { url })
export const audio = (url: string) => h(AudioPlayer, { url })
