/** What is said in a recording, and the silence between, as a list without gaps. Times in whole milliseconds. */
export interface Segment {
  start: number
  /** The last millisecond. */
  end: number
  text: string
}

/** Milliseconds of a picture in most films. Recognisers leave less between two sentences without a pause. */
const shortest = 40

/** Puts a segment into each silence between the records, and behind the last one. */
export function withSilence<T extends Segment>(records: T[], duration: number, silence: (span: Segment) => T): T[] {
  const list: T[] = []
  let heard = 0
  let last: T | undefined
  for (const record of [...records].sort((one, other) => one.start - other.start)) {
    const gap = record.start - heard
    if (last && gap > 0 && gap < shortest) last.end = record.start - 1
    else if (gap > 0) list.push(silence({ start: heard, end: record.start - 1, text: '' }))
    const spoken = { ...record }
    list.push(spoken)
    if (spoken.end >= heard) [heard, last] = [spoken.end + 1, spoken]
  }
  return heard < duration ? [...list, silence({ start: heard, end: duration, text: '' })] : list
}

export const isBlank = ({ text }: Segment) => !text.trim()

/** How long a text takes to be said: a Chinese character counts 1, an English word 2. */
export const countSpeechUnits = (text: string) =>
  (text.match(/[\u4E00-\u9FA5]/g)?.length ?? 0) + 2 * (text.match(/\b[a-z]+\b/gi)?.length ?? 0)

/** How much can be said in the time of the segment. */
export const segmentCapacity = ({ start, end }: Segment, wordsPerMinute: number) =>
  Math.floor(((end - start) * wordsPerMinute) / 60_000)

export const joinTexts = (texts: string[]) => texts.filter(Boolean).join('；')

/** The first takes the time and the text of the second, which may lie within it. */
export function join(first: Segment, second: Segment) {
  first.end = Math.max(first.end, second.end)
  if (!isBlank(second)) first.text = (isBlank(first) ? '' : `${first.text}；`) + second.text.trim()
}

/** Answers the segments that remain. */
export function mergeBlanks<T extends Segment>(segments: T[]): T[] {
  let last: T | undefined
  return segments.filter(segment => {
    const isMore = !!last && isBlank(last) && isBlank(segment)
    if (isMore) last!.end = segment.end
    else last = segment
    return !isMore
  })
}

/** What has too much text for its time takes some of the silence behind it. Answers the segments that remain, too. */
export function optimiseTimeline<T extends Segment>(segments: T[], wordsPerMinute: number) {
  const left: T[] = []
  let [successCount, failCount] = [0, 0]
  for (let place = 0; place < segments.length;) {
    const segment = segments[place++]
    left.push(segment)
    const missing = () => countSpeechUnits(segment.text) - segmentCapacity(segment, wordsPerMinute)
    while (missing() > 0) {
      const next = segments[place]
      const wanted = Math.ceil((missing() * 60_000) / wordsPerMinute)
      const room = next && isBlank(next) ? next.end - next.start : 0
      if (room <= 0) {
        failCount++
        break
      }
      successCount++
      if (wanted < room) {
        segment.end += wanted
        next.start += wanted
        break
      }
      segment.end = next.end
      place++
    }
  }
  return { segments: left, successCount, failCount }
}
