/** The formats that are offered, and how a chosen one is described. */
import { translate } from '../../../app/lang'
import type { MediaFormat } from './runner'

type FormatOption = Pick<MediaFormat, 'videoCodec' | 'audioCodec'> & { key: string; name: string; format: string }

const option = (key: string, name: string, format: string, videoCodec: string, audioCodec: string): FormatOption => ({
  key,
  name,
  format,
  videoCodec,
  audioCodec,
})

export const mediaFormatOptions = [
  option('mp4-h264', 'MP4 (H.264)', 'mp4', 'libx264', 'aac'),
  option('mp4-h265', 'MP4 (H.265/HEVC)', 'mp4', 'libx265', 'aac'),
  option('webm-vp9', 'WebM (VP9)', 'webm', 'libvpx-vp9', 'libopus'),
  option('mkv-h264', 'MKV (H.264)', 'mkv', 'libx264', 'aac'),
  option('mp3', 'MP3', 'mp3', '', 'libmp3lame'),
  option('aac', 'AAC', 'aac', '', 'aac'),
  option('wav', 'WAV', 'wav', '', 'pcm_s16le'),
  option('flac', 'FLAC', 'flac', '', 'flac'),
]

export const isForSound = (extension?: string) =>
  mediaFormatOptions.some(({ format, videoCodec }) => format === extension && !videoCodec)

export const optionOf = ({ targetFormat, videoCodec, audioCodec }: MediaFormat) =>
  mediaFormatOptions.find(
    option => option.format === targetFormat && option.videoCodec === videoCodec && option.audioCodec === audioCodec,
  )

const codecNames: Record<string, string> = {
  libx264: 'H.264',
  libx265: 'H.265/HEVC',
  'libvpx-vp9': 'VP9',
  aac: 'AAC',
  libmp3lame: 'MP3',
  libopus: 'Opus',
  pcm_s16le: 'PCM',
  flac: 'FLAC',
}

/** A text for each thing that was chosen, and has a say in this format. */
export function describeFormat(chosen: Partial<MediaFormat>): string[] {
  const { targetFormat, audioCodec, videoBitrate, lossless } = chosen
  const videoCodec = !isForSound(targetFormat) && chosen.videoCodec
  // What keeps every sample takes as many bits as that needs.
  const audioBitrate = !/^(pcm_|flac)/.test(audioCodec ?? '') && chosen.audioBitrate
  const value = targetFormat?.toUpperCase() || translate('common.notConfigured')
  const format = translate('app.formatValue', { value })
  if (lossless) return [format, translate('app.losslessConvert')]
  return [
    format,
    videoCodec && translate('app.videoCodecValue', { value: codecNames[videoCodec] ?? videoCodec }),
    videoCodec && videoBitrate && translate('app.videoBitrateValue', { value: videoBitrate }),
    audioCodec && translate('app.audioCodecValue', { value: codecNames[audioCodec] ?? audioCodec }),
    audioBitrate && translate('app.audioBitrateValue', { value: audioBitrate }),
    lossless === false && translate('app.lossyConvert'),
  ].filter(text => typeof text === 'string' && text !== '') as string[]
}
