/** The waveform of an audio player: drawn from its peaks, with a part of it to crop, or live from a microphone. */
import WaveSurfer, { type WaveSurferOptions } from 'wavesurfer.js'
import RecordPlugin from 'wavesurfer.js/dist/plugins/record.js'
import RegionsPlugin, { type Region } from 'wavesurfer.js/dist/plugins/regions.js'
import { firstCrop, type Wave } from './sound'

const look = { height: 40, barWidth: 2, barGap: 2, barRadius: 1, cursorWidth: 0 }

/** The canvas knows no tokens, so it gets their values, and gets them again when the theme changes. */
function createView(container: HTMLElement, wave: string, what: Partial<WaveSurferOptions> = {}) {
  const colors = () => {
    const style = getComputedStyle(document.documentElement)
    return { waveColor: style.getPropertyValue(wave), progressColor: style.getPropertyValue('--accent') }
  }
  const view = WaveSurfer.create({ container, ...look, ...colors(), ...what })
  const theme = new MutationObserver(() => view.setOptions(colors()))
  theme.observe(document.documentElement, { attributeFilter: ['class'] })
  view.on('destroy', () => theme.disconnect())
  return view
}

/** Between fewer peaks than there are bars, as a single word has them, would be gaps. */
function fill(peaks: Float32Array) {
  const repeat = Math.ceil(2000 / peaks.length)
  return repeat > 1
    ? Float32Array.from({ length: repeat * peaks.length }, (_, at) => peaks[Math.floor(at / repeat)])
    : peaks
}

/** Follows the audio element, and plays it from where it is clicked. */
export function showWave(container: HTMLElement, audio: HTMLAudioElement, { peaks, duration }: Wave) {
  const view = createView(container, '--line-field', { media: audio, peaks: [fill(peaks)], duration })
  const loaded = new Promise<void>(resolve => view.once('ready', () => resolve()))
  const regions = view.registerPlugin(RegionsPlugin.create())
  const tint = (color: string) => `color-mix(in srgb, var(${color}) 22%, transparent)`
  view.on('interaction', () => void audio.play())
  regions.enableDragSelection({ color: tint('--ink-3') })
  let crop: Region | undefined

  return {
    async startCrop() {
      await loaded
      regions.clearRegions()
      crop = regions.addRegion({ ...firstCrop(duration), color: tint('--accent'), drag: true, resize: true })
    },
    /** Seconds. */
    cropped: () => crop,
    end: () => view.destroy(),
  }
}

export async function listMicrophones() {
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices
    .filter(({ kind }) => kind === 'audioinput')
    .map(({ deviceId, label }) => ({ id: deviceId, name: label || deviceId }))
}

/** Shows what the microphone hears and answers how to stop. What was recorded then comes through `end`. */
export async function recordWave(
  container: HTMLElement,
  deviceId: string,
  on: { progress: (ms: number) => void; end: (recording: Blob) => void },
) {
  const view = createView(container, '--accent')
  const recorder = view.registerPlugin(RecordPlugin.create({ renderRecordedAudio: false, scrollingWaveform: false }))
  recorder.on('record-progress', on.progress)
  recorder.on('record-end', recording => {
    view.destroy()
    on.end(recording)
  })
  try {
    await recorder.startRecording({ deviceId })
  } catch (error) {
    view.destroy()
    throw error
  }
  return () => recorder.stopRecording()
}
