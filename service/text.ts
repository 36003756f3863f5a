/** Random texts, hash codes and times as text. */
import dayjs from 'dayjs'
import { randomInt, randomUUID } from 'node:crypto'

const letters = '0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'

export const StrUtil = {
  randomString: (length = 32) => Array.from({ length }, () => letters[randomInt(letters.length)]).join(''),

  uuid: () => randomUUID() as string,

  /** A short hash for names, not for secrets. The empty text gives "0". */
  hashCode(text: string, width = 8) {
    if (!text) return '0'
    let hash = 0
    for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0
    return Math.abs(hash).toString(16).padStart(width, '0')
  },

  hashCodeWithDuplicateCheck(text: string, taken: string[], width = 8) {
    let hash = StrUtil.hashCode(text, width)
    while (taken.includes(hash)) hash = StrUtil.uuid().slice(0, width)
    return hash
  },

  /** Milliseconds and six random digits: more than a number can hold exactly, so it stays a text. */
  bigIntegerId: () => `${Date.now()}${String(randomInt(1_000_000)).padStart(6, '0')}`,

  ucFirst: (text: string) => (text ? text[0].toUpperCase() + text.slice(1) : ''),
}

/** Milliseconds since the epoch, a date, or a date-time text; a text without a zone is local time. */
export type Time = number | string | Date

export const TimeUtil = {
  timestampInMs: () => Date.now(),
  timestamp: () => Math.floor(Date.now() / 1000),

  /** Knows YYYY, MM, DD, HH, mm, ss and SSS; everything else is copied. */
  format(time?: Time, pattern = 'YYYY-MM-DD HH:mm:ss') {
    const at = dayjs(time)
    return pattern.replace(/YYYY|MM|DD|HH|mm|SSS|ss/g, part => at.format(part))
  },

  formatDate: (time?: Time) => TimeUtil.format(time, 'YYYY-MM-DD'),
  dateString: () => TimeUtil.format(Date.now(), 'YYYYMMDD'),
  datetimeString: () => TimeUtil.format(Date.now(), 'YYYYMMDD_HHmmss_SSS'),

  /** Local midnight of that day, in seconds. */
  timestampDayStart: (time?: Time) => dayjs(time).startOf('day').unix(),

  /** Fills "{year}", "{month}", "{day}", "{hour}", "{minute}" and "{second}" with the current local time. */
  replacePattern(text: string) {
    const now = timeParts()
    return text.replace(/\{(year|month|day|hour|minute|second)\}/g, (_, name: keyof typeof now) => now[name])
  },
}

export function timeParts(time: Time = Date.now()) {
  const [year, month, day, hour, minute, second] = TimeUtil.format(time, 'YYYY-MM-DD-HH-mm-ss').split('-')
  return { year, month, day, hour, minute, second }
}
