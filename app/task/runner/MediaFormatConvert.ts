/** Brings a video or a sound into another format. */
import { defineRunner, pass } from '../defineRunner'
import { evenPicture, lossless, videoFilter } from '../ffmpeg/arguments'
import { audioFacts, probeMedia, videoFacts, type VideoProbe } from '../ffmpeg/probe'
import { makeFile, type Watch } from '../ffmpeg/run'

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
    Prepare: ({ ask }) => mediaFacts(ask),
    Config: pass,
    Convert: async ({ ask, job, watch }) => ({ file: await MediaFormatConvertExecute(ask, job.Prepare, watch) }),
  },
  result: ({ Convert }) => ({ url: Convert.file }),
  outputs: { media: 'url' },
})

/** What each format for sound keeps most with. */
const soundFormats: Record<string, string[]> = {
  mp3: ['-c:a', 'libmp3lame', '-b:a', '320k'],
  aac: ['-c:a', 'aac', '-q:a', '0'],
  wav: ['-c:a', 'pcm_s24le'],
  flac: ['-c:a', 'flac'],
}

const losslessWebm = ['-c:v', 'libvpx-vp9', '-lossless', '1', '-c:a', 'libopus', '-b:a', '256k']

async function mediaFacts({ media, targetFormat }: Ask): Promise<Facts> {
  const streams = await probeMedia(media)
  // Of a silent video no sound can be made: better to fail here, with a reason.
  if (streams.picture && !soundFormats[targetFormat]) return { isVideo: true, ...videoFacts(streams) }
  const { duration, sampleRate, channels } = audioFacts(streams)
  if (streams.picture) return { isVideo: true, ...videoFacts(streams) }
  return { isVideo: false, duration, audioSampleRate: sampleRate, audioChannels: channels }
}

function MediaFormatConvertExecute(ask: Ask, source: Facts, watch: Watch) {
  const keepsPicture = source.isVideo && !soundFormats[ask.targetFormat]
  const picture = keepsPicture ? videoFilter(...evenPicture(source)) : ['-vn']
  const args = ['-i', ask.media, ...picture, ...encoders(ask, keepsPicture)]
  return makeFile(ask.targetFormat, args, { ...watch, duration: source.duration })
}

function encoders({ targetFormat, ...ask }: Ask, keepsPicture: boolean) {
  if (ask.lossless)
    return soundFormats[targetFormat] ?? (targetFormat === 'webm' ? losslessWebm : [...lossless, '-q:a', '0'])
  const rate = (name: string, kbps: number) => (kbps > 0 ? [name, `${kbps}k`] : [])
  return [
    ...(keepsPicture ? ['-c:v', ask.videoCodec, ...rate('-b:v', ask.videoBitrate)] : []),
    ...['-c:a', ask.audioCodec, ...rate('-b:a', ask.audioBitrate)],
  ]
}
