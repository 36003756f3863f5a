/** Times as texts. */
import dayjs from 'dayjs'
import { translate } from '../lang'

const two = (number: number) => String(number).padStart(2, '0')

/** Pages of others call some of these. */
export const TimeUtil = {
  timestamp: () => Math.floor(Date.now() / 1000),
  timestampMS: () => Date.now(),
  /** Seconds, of "2026-01-31 23:59:59". */
  datetimeToTimestamp: (datetime: string) => dayjs(datetime).unix(),

  /** "01:05", from an hour on "01:02:05". */
  secondsToTime: (seconds: number) => TimeUtil.msToTime(seconds * 1000).slice(0, -4),

  /** "01:05.250" */
  msToTime(ms: number) {
    // Seconds that were multiplied lie a hair beside the whole millisecond.
    const whole = Math.floor(ms + 1e-6)
    const seconds = Math.floor(whole / 1000)
    const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
    const clock = parts.slice(parts[0] ? 0 : 1).map(two)
    return `${clock.join(':')}.${String(whole % 1000).padStart(3, '0')}`
  },

  /** "1Hour1Minute1Second" */
  secondsToHuman(seconds: number) {
    const parts = [
      [Math.floor(seconds / 3600), 'time.hour'],
      [Math.floor(seconds / 60) % 60, 'time.minute'],
      [Math.floor(seconds) % 60, 'time.second'],
    ] as const
    return parts.map(([number, unit]) => (number > 0 ? number + translate(unit) : '')).join('')
  },

  /** "2026-01-31 23:59:59", of milliseconds, a date or its text. */
  format: (time?: dayjs.ConfigType, pattern = 'YYYY-MM-DD HH:mm:ss') => dayjs(time).format(pattern),
  formatDate: (time?: dayjs.ConfigType) => TimeUtil.format(time, 'YYYY-MM-DD'),

  /** "20260131", now. */
  dateString: () => dayjs().format('YYYYMMDD'),
  /** "20260131_235959", now. */
  datetimeString: () => dayjs().format('YYYYMMDD_HHmmss'),

  /** Fills "{year}", "{month}", "{day}", "{hour}", "{minute}" and "{second}" with the time that it is. */
  replacePattern(text: string) {
    const now = dayjs()
    const tokens = { year: 'YYYY', month: 'MM', day: 'DD', hour: 'HH', minute: 'mm', second: 'ss' }
    return Object.entries(tokens).reduce(
      (filled, [name, token]) => filled.replaceAll(`{${name}}`, now.format(token)),
      text,
    )
  },
}
