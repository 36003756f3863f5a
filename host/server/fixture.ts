/** For the tests: the host's folders in a temporary place, packages made of a few lines, and what the page hears. */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, vi } from 'vitest'
import type { ServerEvent, ServerInfo } from '../../contract/record'
import type { DesktopWindow } from '../../shell/types'
import { appEnv } from '../env'
import { runtime } from '../runtime'
import { shell } from '../services'

const root = mkdtempSync(join(tmpdir(), 'velmora-server-'))
const dataRoot = join(root, 'data')
mkdirSync(join(dataRoot, 'logs'), { recursive: true })
Object.assign(appEnv, { isInit: true, userData: root, dataRoot, dataRootDefault: dataRoot })
afterAll(async () => {
  await shell.stopAll()
  rmSync(root, { recursive: true })
})

export const inRoot = (name: string) => join(root, name)

/** What the main window's page gets from servers, by channel. */
export const heard: (ServerEvent & { channel: string })[] = []
runtime.mainWindow = {
  send: ({ data }: { data: { channel: string; data: ServerEvent } }) =>
    void heard.push({ channel: data.channel, ...data.data }),
} as unknown as DesktopWindow

export function serverInfo(localPath: string, more: Partial<ServerInfo> = {}): ServerInfo {
  const name = localPath.split('/').at(-1)!
  const logFile = `logs/${name}.log`
  return {
    localPath,
    name,
    version: '1',
    type: 'localDir',
    setting: {},
    logFile,
    eventChannelName: name,
    config: {},
    ...more,
  }
}

export const packageInRepo = (path: string) => serverInfo(resolve(path))

/**
 * A package whose program runs these lines of JavaScript. They know `task`, the task file's content, and `report`,
 * which prints a result.
 */
export function packageOf(name: string, lines: string, more: object = {}) {
  const folder = inRoot(name)
  mkdirSync(folder)
  const begin = `
    import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
    const task = JSON.parse(readFileSync(process.env.VELMORA_SERVER_PLACEHOLDER_CONFIG, 'utf8'))
    const marker = result => \`VelmoraRunResult[\${task.id}][\${Buffer.from(JSON.stringify(result)).toString('base64')}]\`
    const report = result => console.log(marker(result))
  `
  writeFileSync(join(folder, 'program.mjs'), begin + lines)
  const ziruVizuva = { entry: 'node', entryArgs: ['program.mjs'] }
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ entry: '__ZiruVizuva__', ziruVizuva, ...more }))
  return serverInfo(folder)
}

export const logOf = (server: ServerInfo) => readFileSync(join(dataRoot, server.logFile), 'utf8')
export const logSize = (server: ServerInfo) => statSync(join(dataRoot, server.logFile)).size

/** A task is asked after every five seconds, which is long for a test. */
export function askAtOnce() {
  const real = setTimeout
  const hurry = (run: () => void, time?: number, ...args: []) => real(run, time === 5000 ? 1 : time, ...args)
  return vi.spyOn(globalThis, 'setTimeout').mockImplementation(hurry as typeof setTimeout)
}
