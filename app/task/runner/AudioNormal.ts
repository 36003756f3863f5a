/** Evens out how loud a sound is, alone or in a video. */
import { defineRunner, pass } from '../defineRunner'
import { evenPicture, lossless, videoFilter } from '../ffmpeg/arguments'
import { audioFacts, probeMedia, videoFacts, type AudioProbe, type VideoProbe } from '../ffmpeg/probe'
import { makeFile, type Watch } from '../ffmpeg/run'

interface Ask {
  file: string
  /** 0 is silent, 100 as loud as speech usually is. */
  normalizationPercentage: number
}

interface Job {
  Prepare: { isVideo: boolean; videoCodec?: string } & AudioProbe & Partial<VideoProbe>
  Config: void
  Render: { file: string }
}

export const audioNormal = defineRunner<Ask, Job>({
  biz: 'AudioNormal',
  steps: {
    async Prepare({ ask }) {
      const media = await probeMedia(ask.file)
      const picture = media.picture && { ...videoFacts(media), videoCodec: media.picture.codec_name }
      return { isVideo: !!picture, ...audioFacts(media), ...picture }
    },
    Config: pass,
    Render: async ({ ask, job, watch }) => ({ file: await audioNormalExecute(ask, job.Prepare, watch) }),
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { file: 'url' },
})

const evenOut = [
  'loudnorm=I=-18:LRA=11:TP=-3',
  'compand=attacks=0.3:decays=1:soft-knee=12:points=-80/-80|-60/-50|-30/-20|-10/-8|0/-2',
  'highpass=f=80',
  'lowpass=f=16000',
  'alimiter=limit=0.8',
]

function audioNormalExecute({ file, normalizationPercentage = 100 }: Ask, source: Job['Prepare'], watch: Watch) {
  const loudness = Math.min(100, Math.max(0, normalizationPercentage)) / 100
  const filter = [...(loudness ? evenOut : []), `volume=${loudness}`].join(',')
  // The filter works at 192 kHz, which few players take.
  const sound = ['-af', filter, '-ar', '48000', '-q:a', '0']
  const option = { ...watch, duration: source.duration }
  if (!source.isVideo) return makeFile('mp3', ['-i', file, '-vn', ...sound, '-c:a', 'libmp3lame'], option)

  // An avi file does not tell when each frame is shown, and of old codecs an mp4 file takes few.
  const isAvi = $mapi.file.ext(file).toLowerCase() === 'avi'
  const isCopied = !isAvi && ['h264', 'hevc'].includes(source.videoCodec!)
  const picture = isCopied ? ['-c:v', 'copy', '-c:a', 'aac'] : [...videoFilter(...evenPicture(source)), ...lossless]
  const streams = ['-map', '0:v:0', '-map', '0:a:0', '-avoid_negative_ts', 'make_zero']
  return makeFile('mp4', ['-i', file, ...sound, ...picture, ...streams], option)
}
