/** What the rows of task cards show. */
import { h, type VNodeChild } from 'vue'
import AudioInfo from '../components/media/AudioInfo.vue'
import AudioPlayer from '../components/media/AudioPlayer.vue'
import VideoInfo from '../components/media/VideoInfo.vue'
import VideoPreviewBox from '../components/media/VideoPreviewBox.vue'
import { FileUtil } from '../lib/file'
import type { AudioProbe, VideoProbe } from '../task/ffmpeg/probe'

export const videoTags = (data: Partial<VideoProbe>) => h(VideoInfo, { data })

export const audioTags = ({ duration, channels, sampleRate }: AudioProbe) =>
  h(AudioInfo, { data: { audioDuration: duration, audioChannels: channels, audioSampleRate: sampleRate } })

/** One below the other. */
export const lines = (...rows: VNodeChild[]) => h('div', { style: { display: 'grid', gap: '6px' } }, rows)

export const tags = (...texts: string[]) => texts.map(text => h('span', { class: 'tag', key: text }, text))

export const colorTag = (color: string) =>
  h('span', { class: 'tag', key: 'color' }, [h('i', { class: 'swatch', style: { backgroundColor: color } }), color])

/** A file that is no media file is not played. Another file gets a player of its own. */
export function player(file: string) {
  const extension = FileUtil.getExt(file)
  if (['mp3', 'wav', 'flac', 'aac', 'ogg', 'm4a'].includes(extension)) return h(AudioPlayer, { url: file, key: file })
  if (['mp4', 'webm', 'mkv', 'mov'].includes(extension)) return h(VideoPreviewBox, { url: file, key: file })
}
