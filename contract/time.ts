/** Clock and calendar as texts, in local time: what `TimeUtil` is for host and pages alike. */
import dayjs from 'dayjs'

/** Milliseconds since the epoch, a date, or a date-time text; a text without a zone is local time. */
export type Time = number | string | Date

export const SharedTime = {
  /** Seconds. */
  timestamp: () => Math.floor(Date.now() / 1000),

  /** Knows YYYY, MM, DD, HH, mm, ss and SSS; everything else is copied. Without a time it is that of now. */
  format(time?: Time, pattern = 'YYYY-MM-DD HH:mm:ss') {
    const at = dayjs(time)
    return pattern.replace(/YYYY|MM|DD|HH|mm|SSS|ss/g, part => at.format(part))
  },

  formatDate: (time?: Time) => SharedTime.format(time, 'YYYY-MM-DD'),
  /** "20260131", now. */
  dateString: () => SharedTime.format(Date.now(), 'YYYYMMDD'),

  /** Fills "{year}", "{month}", "{day}", "{hour}", "{minute}" and "{second}" with the time that it is. */
  replacePattern(text: string) {
    const now = timeParts()
    return text.replace(/\{(year|month|day|hour|minute|second)\}/g, (_, name: keyof typeof now) => now[name])
  },
}

export function timeParts(time: Time = Date.now()) {
  const [year, month, day, hour, minute, second] = SharedTime.format(time, 'YYYY-MM-DD-HH-mm-ss').split('-')
  return { year, month, day, hour, minute, second }
}
