/** Times as texts. */
import dayjs from 'dayjs'
import { SharedTime } from '../../contract/time'
import { translate } from '../lang'

const two = (number: number) => String(number).padStart(2, '0')

/** Pages of others call some of these. For the host it is in `service/text.ts`. */
export const TimeUtil = {
  ...SharedTime,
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

  /** "20260131_235959", now. */
  datetimeString: () => SharedTime.format(Date.now(), 'YYYYMMDD_HHmmss'),
}
