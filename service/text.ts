/** For all host code: random texts, hash codes and times as text. */
import dayjs from 'dayjs'
import { randomInt, randomUUID } from 'node:crypto'
import { SharedTime, type Time } from '../contract/time'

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

/** For pages it is in `app/lib/time.ts`. */
export const TimeUtil = {
  ...SharedTime,
  timestampInMs: () => Date.now(),
  /** "20260131_235959_999", now. */
  datetimeString: () => SharedTime.format(Date.now(), 'YYYYMMDD_HHmmss_SSS'),
  /** Local midnight of that day, in seconds. */
  timestampDayStart: (time?: Time) => dayjs(time).startOf('day').unix(),
}
