/** What a log line looks like, and how the lines of a time range are found again. */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { faultText } from '../contract/fault'
import { readLine } from './file/line'
import { TimeUtil } from './text'

/** Where a process writes what it does. */
export interface Log {
  info(label: string, data?: unknown): void
  error(label: string, data?: unknown): void
}

export type LogLevel = 'INFO' | 'ERROR'

export interface CollectOption {
  /** Local time as "YYYY-MM-DD HH:mm:ss"; a day ago by default. */
  startTime?: string
  endTime?: string
}

/** Data that is absent, null, false, 0 or empty is left out. */
export function logLine(level: LogLevel, label: string, data?: unknown, toText = jsonStringifyLogData) {
  const parts = [TimeUtil.format(Date.now()), level, label]
  const content = data instanceof Error ? errorText(data) : data
  if (content) parts.push(typeof content === 'object' ? toText(content) : maskText(String(content)))
  return parts.join(' - ')
}

/** JSON text without secrets, in which embedded files (data addresses, Base64) are cut to their beginning. */
export function jsonStringifyLogData(value: unknown) {
  return toJson(value, shorten)
}

/** JSON text without secrets. */
export function fullLogData(value: unknown) {
  return toJson(value, text => text)
}

/** The lines of a time range out of all log files of those days. */
export async function collect(folder: string, option: CollectOption = {}) {
  const { startTime = TimeUtil.format(Date.now() - 24 * 3600_000), endTime = TimeUtil.format(Date.now()) } = option
  const [firstDay, lastDay] = [startTime, endTime].map(time => time.slice(0, 10).replaceAll('-', ''))
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const lines: string[] = []
  for (const entry of entries) {
    const day = dayOfLog(entry.name)
    if (!entry.isFile() || !day || day < firstDay || day > lastDay) continue
    const take = (line: string) => isBetween(line, startTime, endTime) && lines.push(line)
    // What can't be read is left out.
    await readLine(join(folder, entry.name), take).catch(() => {})
  }
  return { startTime, endTime, logs: lines.join('\n') }
}

/** The eight digits of the day in a log file's name. A server's version, which stands before it, may look the same. */
export const dayOfLog = (name: string) => name.split(/[_.\\]/).findLast(part => /^\d{8}$/.test(part))

/** Further lines of an entry that spans several have no time of their own and stay. */
function isBetween(line: string, startTime: string, endTime: string) {
  const time = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d(?= - )/.exec(line)?.[0]
  return !time || (startTime <= time && time <= endTime)
}

const secrets = 'api[-_]?key|token|authorization|access[-_]?key[-_]?secret|tmp[-_]?secret[-_]?key'
const secretName = new RegExp(`(${secrets})$`, 'i')
const secretInText = new RegExp(`("[\\w-]*(?:${secrets})"\\s*:\\s*)"(?:[^"\\\\]|\\\\.)*"`, 'gi')

/** Texts may be JSON themselves, such as the body of a request. */
const maskText = (text: string) => text.replace(secretInText, '$1"***"')

function shorten(text: string) {
  const embedded = text.startsWith('data:') || /^[a-z\d+/=]+\s*$/i.test(text.slice(0, 190))
  return text.length > 200 && embedded ? `${text.slice(0, 100)}...(length=${text.length})` : text
}

const errorText = (error: Error) => error.stack ?? error.message

function toJson(value: unknown, shown: (text: string) => string): string {
  const replace = (key: string, member: unknown) => {
    if (secretName.test(key) && member) return '***'
    if (member instanceof Error) return errorText(member)
    return typeof member === 'string' ? maskText(shown(member)) : member
  }
  try {
    return String(JSON.stringify(value, replace))
  } catch (thrown) {
    // A log line must not fail its caller over a value that loops back to itself.
    return faultText(thrown)
  }
}
