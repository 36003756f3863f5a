/** Subtitles as SRT files hold them: numbered cues, each with its times and its text, and blank lines between them. */
import { Fault } from '../../contract/fault'

export interface Cue {
  start: number
  end: number
  text: string
}

/** Times in milliseconds, each text in one line. */
export const parseSrt = (srt: string): Cue[] =>
  cuesOf(srt).map(cue => ({ ...cue, text: cue.text.replaceAll('\n', ' ') }))

/** Times in microseconds, the texts with their lines. */
export const parseSrtFile = async (path: string): Promise<Cue[]> =>
  cuesOf(await readSrt(path)).map(({ start, end, text }) => ({ start: start * 1000, end: end * 1000, text }))

/** The text of a file, whatever character set it was saved in. */
export async function readSrt(path: string): Promise<string> {
  const bytes = await $mapi.file.readBuffer(path)
  if (!bytes) throw new Fault(`FileNotFound: ${path}`)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return $mapi.misc.bufferToUtf8(bytes)
  }
}

/** Takes times in milliseconds. */
export const buildSrt = (cues: Cue[]) =>
  cues
    .map(({ start, end, text }, index) => {
      // A blank line would end the subtitle.
      const lines = text.split(/\r\n?|\n/).filter(line => line.trim())
      return `${index + 1}\n${formatSrtTime(start)} --> ${formatSrtTime(end)}\n${lines.join('\n')}\n\n`
    })
    .join('')

export function formatSrtTime(ms: number) {
  const whole = Math.floor(ms)
  const clock = [whole / 3_600_000, (whole / 60_000) % 60, (whole / 1000) % 60]
  const digits = (number: number, count: number) => String(Math.floor(number)).padStart(count, '0')
  return `${clock.map(part => digits(part, 2)).join(':')},${digits(whole % 1000, 3)}`
}

const time = String.raw`(\d{2,}:\d\d:\d\d,\d{3})`
const head = new RegExp(`^(?:\\d+ *\\n)?${time}\\s*-->\\s*${time}.*$`, 'gm')

/** What other programs put in for the look of a text. */
const marks = /<\/?(?:[bius]|font)\b[^<>]*>|\{\\[^{}]*\}/gi

/** A cue is its times and what stands below them up to a blank line; anything else is no subtitle. */
function cuesOf(srt: string): Cue[] {
  const plain = srt
    .replace(/^\uFEFF/, '')
    .replace(/\r\n?/g, '\n')
    .replace(marks, '')
  const heads = [...plain.matchAll(head)]
  const cues = heads.map(({ 0: { length }, 1: start, 2: end, index }, place) => {
    const rest = plain.slice(index + length, heads[place + 1]?.index)
    // Some programs write a line of blanks above the text.
    const [text] = rest.replace(/^\n( +\n)?/, '').split(/^\n|\n\s*\n/)
    return { start: msOf(start), end: msOf(end), text: text.trim() }
  })
  return cues.filter(({ text }) => text)
}

function msOf(time: string) {
  const [hours, minutes, seconds, ms] = time.split(/[:,]/).map(Number)
  return ((hours * 60 + minutes) * 60 + seconds) * 1000 + ms
}
