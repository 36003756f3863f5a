/** A package's own launcher, which is started once and works until it is stopped, with an HTTP server of its own. */
import { join } from 'node:path'
import type { Program } from '../../service/shell'
import { shell } from '../services'
import { availablePort, env } from './environment'
import { createOutputReader, launcherPrepareConfigJson } from './launcher'
import type { ServerLink } from './module'
import { createTranscript } from './run-log'

interface ResidentOption {
  /** Under this id it reports what belongs to no task. */
  id: string
  /** How it is told to work. */
  mode?: object
  /** The name under which this machine finds its HTTP server. */
  host?: 'localhost' | '127.0.0.1'
  /** The variables that it gets beside those of every launcher. */
  variables(): Record<string, string>
  /** Hears what it prints, as it comes. */
  heard?(text: string): void
  /** Hears what it reports outside of tasks. */
  reported?(result: Record<string, any>): void
  ended?(): void
}

/** So long after its start a launcher may still be on its way, in milliseconds. */
const startTime = 300_000

export function createResident(link: ServerLink, option: ResidentOption) {
  let running: { program: Program; since: number; ended: Promise<void> } | null = null
  let port = 0
  let starting: Promise<void> | null = null
  let ending: Promise<void> | null = null

  async function launch() {
    if (running && Date.now() - running.since < startTime) return
    await end()
    link.send('starting', link.ServerInfo)
    const { localPath, setting } = link.ServerInfo
    port = await availablePort(port, setting)
    const { id, mode } = option
    const begin = { id, mode, modelConfig: {}, setting }
    const variables = {
      ...env(),
      ...option.variables(),
      VELMORA_SERVER_PORT: String(port),
      VELMORA_SERVER_PLACEHOLDER_CONFIG: await launcherPrepareConfigJson(begin),
    }
    const output = createOutputReader(
      () => id,
      (_lines, result) => result && report(result),
    )
    const { print, remark } = createTranscript(link.sendLog)
    const hear = (text: string) => {
      print(text)
      option.heard?.(text)
      output.take(text)
    }
    let over = () => {}
    const ended = new Promise<void>(resolve => (over = resolve))
    const tell = (type: 'success' | 'error') => {
      // Its helpers may go on without it, and hold the graphics card's memory.
      void end()
      running = null
      link.send(type, link.ServerInfo)
      option.ended?.()
      over()
    }
    const program = shell.spawnShell(`"${join(localPath, 'launcher')}"`, {
      cwd: localPath,
      env: variables,
      // It may print for weeks.
      forgetful: true,
      // Nobody could answer what it asks.
      closedInput: true,
      stdout: hear,
      stderr: print,
      success: () => tell('success'),
      error(message) {
        remark(message)
        tell('error')
      },
    })
    running = { program, since: Date.now(), ended }
  }

  /** Ends the launcher with all that it has started, and waits for what is ending already. */
  async function end() {
    const { program, ended } = running ?? {}
    if (program) ending ??= program.stop().finally(() => (ending = null))
    await ending
    await ended
  }

  function report(result: Record<string, any>) {
    if (result.Action) {
      const [type, msg = ''] = String(result.Action).split(':')
      link.send('action', { type, msg })
    }
    option.reported?.(result)
  }

  return {
    isRunning: () => running !== null,
    /** Ends in "/". */
    url: () => `http://${option.host ?? '127.0.0.1'}:${port}/`,
    port: () => port,
    start: () => (starting ??= launch().finally(() => (starting = null))),
    /** The next start takes another port, unless this one is to be kept. */
    async stop({ keepPort = false } = {}) {
      link.send('stopping', link.ServerInfo)
      await end()
      if (!keepPort) port = 0
      link.send('stopped', link.ServerInfo)
    },
  }
}
