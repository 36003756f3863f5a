/** Cuts texts into what is spoken at a time, and into lines of subtitles. */
import { buildSrt, type Cue } from '../lib/srt'

/** Lengths are counted in UTF-16 units. The full stop that each piece ends with may come on top. */
export function splitTextBySentence(text: string, maxLength = 150): { text: string }[] {
  const pieces: string[] = []
  let piece = ''
  for (const sentence of text.split(/[。！？]/).filter(part => part.trim())) {
    if (piece.length + sentence.length > maxLength) {
      pieces.push(piece)
      piece = ''
    }
    let rest = sentence
    while (rest.length > maxLength) {
      const end = pieceEnd(rest, maxLength)
      pieces.push(rest.slice(0, end))
      rest = rest.slice(end).trimStart()
    }
    piece += sentenceEnd.test(rest) ? rest : `${rest}。`
  }
  return [...pieces, piece]
    .map(text => text.trim())
    .filter(Boolean)
    .map(text => ({ text }))
}

/** What a sentence ends with where words have blanks between them, in Hindi, Arabic and Urdu, too. */
const ends = '.!?…।؟۔'
const sentenceEnd = new RegExp(`[${ends}]["'”’)]*\\s*$`)
const betweenSentences = new RegExp(`(?<=[${ends};]["'”’)]*)\\s|\\n`, 'g')

/** Behind such a sentence, else behind a comma or a word, and if there is neither anywhere but within a character. */
function pieceEnd(text: string, maxLength: number) {
  const head = text.slice(0, maxLength + 1)
  for (const place of [betweenSentences, /(?<=[,，、；：])(?=.)|\s/gs]) {
    const last = [...head.matchAll(place)].at(-1)
    if (last?.index) return last.index
  }
  return /[\uD800-\uDBFF]/.test(text[maxLength - 1]) ? maxLength - 1 : maxLength
}

const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0

/** How much room a text takes: a Chinese character is as wide as two Latin ones. */
const width = (text: string) => count(text, /[\u4E00-\u9FFF]/g) + count(text, /[a-z\d]/gi) / 2

/** Chinese and Japanese, which are written without blanks. */
const dense = String.raw`\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\u3000-\u303F\uFF00-\uFFEF`
const westernEnd = new RegExp(`[^\\s${dense}]$`, 'u')
const westernBegin = new RegExp(`^["'“‘(¿¡]*(?![${dense}])[\\p{L}\\p{N}]`, 'u')

/**
 * What was recognised, as one text. Western sentences need a blank between them. Where all of it is single words without
 * an end they may be parts of one.
 */
export function wholeText(parts: string[]) {
  const texts = parts.filter(Boolean)
  const areWords = texts.some(text => /\S\s+\S/.test(text))
  const needsBlank = (before: string, after: string) =>
    (areWords || /[.,!?;:]$/.test(before)) && westernEnd.test(before) && westernBegin.test(after)
  return texts.map((text, index) => (index && needsBlank(texts[index - 1], text) ? ` ${text}` : text)).join('')
}

/** What was recognised, as a subtitle file. */
export const srtOf = (records: Cue[]) => `${buildSrt(records).trimEnd()}\n`

/** Each record becomes as many as it has lines, which share its time by their letters. */
export function splitSubtitleLines<T extends Cue>(records: T[], { lineLimit = 30 } = {}): T[] {
  return records.flatMap(record => {
    const { start, end } = record
    const lines = linesOf(record.text, lineLimit)
    // A line of digits and signs takes time, too.
    const shares = lines.map(line => count(line, /[\u4E00-\u9FFFa-z]/gi) || 1)
    const all = shares.reduce((sum, share) => sum + share, 0)
    let spoken = 0
    const time = () => start + ((end - start) * spoken) / all
    return lines.map((text, index) => {
      const from = time()
      spoken += shares[index]
      return { ...record, start: from, end: time(), text }
    })
  })
}

function linesOf(text: string, limit: number) {
  const lines: string[] = []
  let filled = 0
  for (const part of text.split(/(?:[。！？，\s]|,(?!\d))+/).flatMap(part => cutWide(part, limit))) {
    const wide = width(part)
    if (lines.length && Math.ceil(filled) + Math.ceil(wide) <= limit) {
      lines[lines.length - 1] += ` ${part}`
      filled += wide
    } else {
      lines.push(part)
      filled = wide
    }
  }
  return lines
}

function cutWide(part: string, limit: number) {
  const chunks: string[] = []
  let chunk = ''
  let filled = 0
  for (const character of part) {
    const wide = width(character)
    if (Math.ceil(filled + wide) > limit) {
      chunks.push(chunk)
      chunk = ''
      filled = 0
    }
    chunk += character
    filled += wide
  }
  return chunk ? [...chunks, chunk] : chunks
}
