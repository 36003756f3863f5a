/** Brings a video or a sound into another format. */
import { defineRunner, pass } from '../../../app/task/defineRunner'
import {
  evenPicture,
  filmInput,
  hasFields,
  pictureTag,
  playableColors,
  soundFilter,
  videoFilter,
} from '../../../app/task/ffmpeg/arguments'
import { keepCovers } from '../../../app/task/ffmpeg/keep'
import { audioFacts, probeMedia, videoFacts, type MediaStreams, type VideoProbe } from '../../../app/task/ffmpeg/probe'
import { makeFile, type Watch } from '../../../app/task/ffmpeg/run'
import { isForSound } from './format'

export interface MediaFormat {
  /** The extension of the new file. */
  targetFormat: string
  /** ffmpeg's name of the encoder; a format for sound has none. */
  videoCodec: string
  audioCodec: string
  /** In kbit/s; 0 leaves it to the encoder. */
  videoBitrate: number
  audioBitrate: number
  /** Keeps as much as the format can, whatever codecs and bitrates say. */
  lossless: boolean
}

type Ask = MediaFormat & { media: string }

type Facts =
  | ({ isVideo: true } & VideoProbe)
  | { isVideo: false; duration: number; audioSampleRate: number; audioChannels: number }

interface Job {
  Prepare: Facts
  Config: void
  Convert: { file: string }
}

export const mediaFormatConvert = defineRunner<Ask, Job>({
  biz: 'MediaFormatConvert',
  steps: {
    Prepare: async ({ ask }) => mediaFacts(ask, await probeMedia(ask.media)),
    Config: pass,
    Convert: async ({ ask, watch }) => ({ file: await MediaFormatConvertExecute(ask, watch) }),
  },
  result: ({ Convert }) => ({ url: Convert.file }),
  outputs: { media: 'url' },
})

/** The encoder takes no more bits than a player may have to read, which depends on the channels. */
const bestAac = ['-c:a', 'aac', '-b:a', '4M']

/** What each format keeps most with. */
const lossless: Record<string, string[]> = {
  mp3: ['-c:a', 'libmp3lame', '-b:a', '320k'],
  aac: bestAac,
  wav: ['-c:a', 'pcm_s24le'],
  flac: ['-c:a', 'flac'],
  webm: ['-c:v', 'libvpx-vp9', '-lossless', '1', '-c:a', 'libopus', '-b:a', '256k'],
  mp4: ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '0', ...bestAac],
  mkv: ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '0', ...bestAac],
}

function mediaFacts({ targetFormat }: Ask, media: MediaStreams): Facts {
  // Of a silent video no sound can be made: better to fail here, with a reason.
  if (media.picture && !isForSound(targetFormat)) return { isVideo: true, ...videoFacts(media) }
  const { duration, sampleRate, channels } = audioFacts(media)
  if (media.picture) return { isVideo: true, ...videoFacts(media) }
  return { isVideo: false, duration, audioSampleRate: sampleRate, audioChannels: channels }
}

async function MediaFormatConvertExecute(ask: Ask, watch: Watch) {
  const media = await probeMedia(ask.media)
  const { duration } = mediaFacts(ask, media)
  const args = [...filmInput(ask.media, media), ...pictureOf(ask, media), ...soundFilter(media)]
  return makeFile(ask.targetFormat, [...args, ...encoders(ask)], { ...watch, duration })
}

function pictureOf({ targetFormat, videoCodec, videoBitrate, ...ask }: Ask, media: MediaStreams) {
  const covers = keepCovers(media)
  if (!media.picture && covers.length && ['mp3', 'flac'].includes(targetFormat))
    return ['-map', '0:a:0', ...covers, '-c:v', 'copy']
  if (!media.picture || isForSound(targetFormat)) return ['-vn']
  if (ask.lossless) {
    const filter = videoFilter(`fps=${videoFacts(media).fps}`, 'scale=ceil(iw/2)*2:ceil(ih/2)*2')
    return [...filter, ...(hasFields(media) ? ['-flags', '+ildct'] : [])]
  }
  const filter = videoFilter(...evenPicture(media))
  const tag = targetFormat === 'mp4' ? pictureTag(videoCodec) : []
  return [...filter, '-c:v', videoCodec, ...rate('-b:v', videoBitrate), ...playableColors, ...tag]
}

const encoders = ({ targetFormat, audioCodec, audioBitrate, ...ask }: Ask) =>
  ask.lossless ? lossless[targetFormat] : ['-c:a', audioCodec, ...rate('-b:a', audioBitrate)]

const rate = (name: string, kbps: number) => (kbps > 0 ? [name, `${kbps}k`] : [])
