/** Speaks clips at their times: a clip that is too long for its place is played faster. */
import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'
import { changeSpeed, toWav } from './convert'
import { mediaDuration } from './probe'
import { makeFile, type Watch } from './run'

/** Times in milliseconds. */
export interface TimelineClip {
  start: number
  end: number
  text: string
  audio: string
}

export interface MixRecord extends TimelineClip {
  actualStart: number
  actualEnd: number
}

/** How many clips are prepared at the same time. */
const atOnce = 8

/**
 * The clips stand in the order of their starts. One that shares its start with the next, or begins after the end, has
 * no room to be fitted into and keeps its speed. Answers a WAV file, and when each clip is really heard.
 */
export async function mixAudioTimeline(clips: TimelineClip[], totalMs: number, watch?: Watch) {
  if (!clips.length) throw new Fault(translate('error.noAudioGenerated'))
  const { signal } = watch ?? {}
  const sounds: string[] = []
  const made: string[] = []
  const keep = (file: string) => made[made.push(file) - 1]

  async function prepare(clip: TimelineClip, index: number): Promise<MixRecord> {
    if (!clip.audio || !(await $mapi.file.exists(clip.audio)))
      throw new Fault(`${translate('error.audioFileNotExists')}: ${clip.audio}`)
    const length = await mediaDuration(clip.audio, true)
    const room = (clips[index + 1]?.start ?? totalMs) - clip.start
    const isTooLong = room > 0 && length > room
    const fitted = isTooLong ? keep(await changeSpeed(clip.audio, { ratio: length / room }, { signal })) : clip.audio
    sounds[index] = keep(await toWav(fitted, {}, { signal }))
    return { ...clip, actualStart: clip.start, actualEnd: clip.start + (isTooLong ? room : length) }
  }

  try {
    const mergeRecords: MixRecord[] = []
    for (let from = 0; from < clips.length; from += atOnce) {
      const some = clips.slice(from, from + atOnce).map((clip, index) => prepare(clip, from + index))
      mergeRecords.push(...(await Promise.all(some)))
    }
    // With many clips the filters are too long for a command line.
    const script = keep(await $mapi.file.temp('txt'))
    await $mapi.file.write(script, mixScript(clips.map(({ start }) => start)))
    const args = [...sounds.flatMap(sound => ['-i', sound]), '-filter_complex_script', script]
    const output = await makeFile('wav', args, { ...watch, duration: totalMs / 1000 }, 'error.audioMergeFailed')
    return { output, mergeRecords }
  } finally {
    await $mapi.file.clean(made)
  }
}

function mixScript(starts: number[]) {
  const delays = starts.map((start, index) => `[${index}:a]adelay=${start}|${start}[a${index}]`)
  const labels = starts.map((_, index) => `[a${index}]`).join('')
  return `${delays.join(';')};${labels}amix=inputs=${starts.length}:duration=longest:normalize=0`
}
