/** The host's daily log, and a daily log for each app that names itself. Files older than 14 days are removed. */
import { closeSync, fstatSync, mkdirSync, openSync, readdirSync, rmSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { safeFileName } from '../contract/file-name'
import type { LogRequests } from '../contract/request'
import { collect, dayOfLog, fullLogData, jsonStringifyLogData, logLine } from '../service/log'
import type { CollectOption, LogLevel } from '../service/log'
import { TimeUtil } from '../service/text'
import { answer } from './channels'
import { appEnv } from './env'

const keptDays = 14

export const log = {
  root: () => join(appEnv.dataRoot, 'logs'),
  info: (label: string, data?: unknown) => writeHost('INFO', label, data),
  error: (label: string, data?: unknown) => writeHost('ERROR', label, data),
  /** The file that the app's last line went to, or today's. */
  appPath: (name: string) => openLogs.get(name)?.path ?? pathOfToday(name),
  appInfo: (name: string, label: string, data?: unknown) => writeApp(name, 'INFO', label, data),
  appError: (name: string, label: string, data?: unknown) => writeApp(name, 'ERROR', label, data),
  collect: (option?: CollectOption) => collect(log.root(), option),
  jsonStringifyLogData,
}

const pathOfToday = (name: string) => join(log.root(), `${safeFileName(name)}_${TimeUtil.dateString()}.log`)

const openLogs = new Map<string, { path: string; handle: number }>()

function writeHost(level: LogLevel, label: string, data: unknown) {
  const line = logLine(level, label, data)
  if (append('log', line) === 'new') clean()
}

function writeApp(name: string, level: LogLevel, label: string, data: unknown) {
  append(name, logLine(level, label, data, fullLogData))
}

/** Written at once, so that the lines before a crash are there; a disk that is full stops nobody. */
function append(name: string, line: string) {
  if (!appEnv.dataRoot) return
  const path = pathOfToday(name)
  const last = openLogs.get(name)
  try {
    // Whoever deletes the file wants a new one.
    if (last?.path === path && fstatSync(last.handle).nlink) return void writeSync(last.handle, `${line}\n`)
    if (last) closeSync(last.handle)
    mkdirSync(log.root(), { recursive: true })
    const handle = openSync(path, 'a')
    openLogs.set(name, { path, handle })
    writeSync(handle, `${line}\n`)
    return 'new'
  } catch (thrown) {
    console.error(thrown)
  }
}

function clean() {
  for (const name of readdirSync(log.root())) {
    const [, year, month, day] = /(\d{4})(\d\d)(\d\d)/.exec(dayOfLog(name) ?? '') ?? []
    const age = Math.abs(Date.now() - new Date(+year, +month - 1, +day).getTime())
    if (!(age > keptDays * 24 * 3600_000)) continue
    try {
      rmSync(join(log.root(), name))
    } catch {
      // A file that is in use, or a folder, stays.
    }
  }
}

answer<LogRequests>({
  'log:info': (_from, label, data) => log.info(label, data),
  'log:error': (_from, label, data) => log.error(label, data),
  'log:appInfo': (_from, name, label, data) => log.appInfo(name, label, data),
  'log:appError': (_from, name, label, data) => log.appError(name, label, data),
})
