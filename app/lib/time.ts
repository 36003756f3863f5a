/** Times as texts. */
import dayjs from 'dayjs'

const two = (number: number) => String(number).padStart(2, '0')

export const TimeUtil = {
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

  /** "2026-01-31 23:59:59", of milliseconds. */
  format: (time: number) => dayjs(time).format('YYYY-MM-DD HH:mm:ss'),

  /** "20260131_235959", now. */
  datetimeString: () => dayjs().format('YYYYMMDD_HHmmss'),
}
