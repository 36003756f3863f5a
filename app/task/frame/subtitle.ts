/** Subtitles as they stand in a video. */
import type { Cue } from '../../lib/srt'
import type { Size } from '../../lib/rectangle'
import type { Draw, PictureClip, TimedPicture } from './clip'

type Context = Parameters<Draw>[0]

/** Times of the cues in microseconds. Where two overlap, the first is shown to its end. */
export async function subtitleClip(given: Cue[], { width, height }: Size): Promise<PictureClip> {
  const cues = given.toSorted((one, other) => one.start - other.start)
  // Only who burns in subtitles needs the font, which is large.
  const { loadLetters } = await import('./font')
  await loadLetters(cues.map(({ text }) => text).join(''))

  const fontSize = Math.max(1, Math.floor(Math.min(width, height) / 20))
  const setStyle = (context: Context) =>
    Object.assign(context, {
      font: `${fontSize}px Subtitles, sans-serif`,
      textAlign: 'center',
      textBaseline: 'top',
      fillStyle: '#FFFFFF',
      strokeStyle: '#000000',
      lineWidth: 20,
      lineJoin: 'round',
      lineCap: 'round',
      shadowOffsetX: 2,
      shadowOffsetY: 2,
      shadowBlur: 4,
      shadowColor: 'rgba(0,0,0,0.25)',
    })
  const context = setStyle(new OffscreenCanvas(1, 1).getContext('2d')!)
  const texts = cues.map(({ text }) => text.split('\n').flatMap(line => wrap(line.trim(), context, width * 0.9)))

  const lineHeight = 1.2 * fontSize
  const most = Math.max(...texts.map(lines => lines.length))
  /** The pictures are no higher than the text with its stroke. */
  const top = Math.max(0, 2 * Math.floor((height - 3 * fontSize - (most - 1) * lineHeight - 20) / 2))

  const drawing =
    (lines: string[]): Draw =>
    context => {
      setStyle(context)
      const placed = lines.map((line, index) => {
        const above = lines.length - 1 - index
        return [line, width / 2, height - 3 * fontSize - above * lineHeight - top] as const
      })
      for (const line of placed) context.strokeText(...line)
      for (const line of placed) context.fillText(...line)
    }

  const pictures: TimedPicture[] = [{ start: 0 }]
  for (const [index, { start, end }] of cues.entries()) {
    const free = Math.max(start, pictures.at(-1)!.start)
    if (free <= end) pictures.push({ start: free, draw: drawing(texts[index]) }, { start: end + 1 })
  }
  return { pictures, place: { x: 0, y: top, width, height: height - top } }
}

/** Chinese is broken between any two characters, other languages between words, unless one alone is too long. */
function wrap(text: string, context: Context, limit: number) {
  const fits = (part: string) => context.measureText(part.trim()).width <= limit
  const isChinese = /[\u4E00-\u9FFF]/.test(text)
  const parts = text.split(/(?= )/).flatMap(word => (isChinese || !fits(word) ? [...word] : word))
  const lines = ['']
  for (const part of parts) {
    const line = lines.at(-1)! + part
    if (fits(line)) lines[lines.length - 1] = line
    else lines.push(part)
  }
  return lines.map(line => line.trim()).filter(Boolean)
}
