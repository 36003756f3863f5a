/** Evens out how loud a sound is, alone or in a video. */
import { defineRunner, pass } from '../../../app/task/defineRunner'
import { playableSound, soundFilter } from '../../../app/task/ffmpeg/arguments'
import { keepCovers, keepPicture } from '../../../app/task/ffmpeg/keep'
import { audioFacts, probeMedia, videoFacts, type AudioProbe, type VideoProbe } from '../../../app/task/ffmpeg/probe'
import { makeFile, type Watch } from '../../../app/task/ffmpeg/run'

interface Ask {
  file: string
  /** 0 is silent, 100 as loud as speech usually is. */
  normalizationPercentage: number
}

interface Job {
  Prepare: { isVideo: boolean } & AudioProbe & Partial<VideoProbe>
  Config: void
  Render: { file: string }
}

export const audioNormal = defineRunner<Ask, Job>({
  biz: 'AudioNormal',
  steps: {
    async Prepare({ ask }) {
      const media = await probeMedia(ask.file)
      return { isVideo: !!media.picture, ...audioFacts(media), ...(media.picture && videoFacts(media)) }
    },
    Config: pass,
    Render: async ({ ask, watch }) => ({ file: await audioNormalExecute(ask, watch) }),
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

async function audioNormalExecute({ file, normalizationPercentage = 100 }: Ask, watch: Watch) {
  const media = await probeMedia(file)
  const option = { ...watch, duration: audioFacts(media).duration }
  const loudness = Math.min(100, Math.max(0, normalizationPercentage)) / 100
  const filters = soundFilter(media, ...(loudness ? evenOut : []), `volume=${loudness}`)
  // The filters work at 192 kHz, which few players take.
  const sound = ['-map', '0:a:0', ...filters, '-ar', '48000']
  if (!media.picture) {
    const covers = [...keepCovers(media), '-c:v', 'copy']
    return makeFile('mp3', ['-i', file, ...sound, '-c:a', 'libmp3lame', '-q:a', '0', ...covers], option)
  }
  const { input, picture } = keepPicture(file, media)
  return makeFile('mp4', [...input, ...picture, ...sound, ...playableSound], option)
}
