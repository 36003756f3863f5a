/** Runs commands and programs, ours and others', and tells what they print. */
import type { ChildProcess, StdioOptions } from 'node:child_process'
import { access, chmod, constants as modes, stat } from 'node:fs/promises'
import { constants } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import iconv from 'iconv-lite'
import { Fault, faultText } from '../contract/fault'
import { endChild, endChildren, startChild } from './children'
import { parseCommandArgs } from './command'
import { windows } from './group'
import type { Log } from './log'
import { outputDecoder, systemEncoding } from './output'
import { platformArch, platformName, userAgent } from './platform'
import { availablePort, isPortAvailable } from './port'
import { whereRefused } from './replace'

interface ShellWorld {
  log: Log
}

interface ShellOption {
  cwd?: string
  /** "cp936" on Windows and "utf8" elsewhere by default. */
  outputEncoding?: string
}

interface SpawnOption extends ShellOption {
  /** Laid over our own environment. */
  env?: Record<string, string | undefined>
  /** Whether the system's shell reads the command, with its quotes and special characters. True by default. */
  shell?: boolean
  /** Takes nothing but the exit code 0 for success: not 1 on Windows, and not an end by `stop`. */
  onlyCodeZero?: boolean
  /** Keeps nothing of what it prints, so that it may print for weeks, but not as much at once; `result` is empty then. */
  forgetful?: boolean
  /** Closes its standard input, so that it cannot wait for an answer. */
  closedInput?: boolean
  /** Called as soon as it runs: `spawnBinary` answers only at its end. */
  started?: (program: Program) => void
  stdout?: (text: string, program: Program) => void
  stderr?: (text: string, program: Program) => void
  success?: (program: Program) => void
  /** The code is -1 when the program could not be started. */
  error?: (message: string, code: number, program: Program) => void
}

/** A program that was started. */
export interface Program {
  /**
   * Ends it with everything it started, and waits for that end: it is asked first, and forced after `patience`
   * milliseconds (10 seconds by default).
   */
  stop(patience?: number): Promise<void>
  /** Writes to its standard input. */
  send(text: string): void
  /** Waits for its end: all standard output, then all error output; fails when the program did. */
  result(): Promise<string>
}

export function createShellService({ log }: ShellWorld) {
  return {
    /** Runs a command line; fails when its exit code is not 0. */
    async shell(command: string, option: ShellOption = {}) {
      const { cwd, outputEncoding = systemEncoding } = option
      const child = startChild(command, [], { cwd, shell: true, stdio: ['ignore', 'pipe', 'pipe'] })
      const output: Record<'stdout' | 'stderr', Buffer[]> = { stdout: [], stderr: [] }
      child.stdout!.on('data', bytes => output.stdout.push(bytes))
      child.stderr!.on('data', bytes => output.stderr.push(bytes))
      const { code, signal } = await ended(child)
      const [stdout, stderr] = [output.stdout, output.stderr].map(all =>
        iconv.decode(Buffer.concat(all), outputEncoding),
      )
      if (code === 0) return { stdout, stderr }
      const failure = new Fault(`Command failed: ${command}\n${stderr}`)
      throw Object.assign(failure, { cmd: command, code, signal, stdout, stderr })
    },

    spawnShell: (command: string | string[], option: SpawnOption = {}) => startProgram(log, command, option),

    /** Runs a program that comes with the application, such as ffmpeg. */
    async spawnBinary(name: string, args: string[], option: SpawnOption = {}) {
      return startProgram(log, [await resolveBinary(name), ...args], { ...option, shell: false }).result()
    },

    availablePort,
    isPortAvailable,

    async fixExecutable(path: string) {
      const mode = (await stat(path)).mode | 0o111
      // Where a drive keeps no rights, all files may be programs, or none.
      if (!windows) await chmod(path, mode).catch(whereRefused(() => access(path, modes.X_OK)))
    },

    getUserAgent: () => userAgent(log),

    /** Ends every program that this process has started. */
    stopAll: endChildren,
  }
}

/** Folder of what the application brings along. */
export const resourcesFolder = () => join(process.env.APP_ROOT || process.cwd(), 'resources')

async function resolveBinary(name: string) {
  const file = windows && !name.endsWith('.exe') ? `${name}.exe` : name
  const path = join(resourcesFolder(), 'extra', `${platformName()}-${platformArch()}`, file)
  await access(path).catch(() => {
    throw new Fault(`Binary file not found: ${path}`)
  })
  return path
}

/**
 * How many characters a program may print at once, and how many in each millisecond for as long as it likes. One that
 * repeats its question until it gets an answer would fill the disk.
 */
const mostAtOnce = 150_000_000
const mostSteadily = 1000

/** Milliseconds that a shell takes to begin its program. */
const shellStart = 100

function startProgram(log: Log, command: string | string[], option: SpawnOption): Program {
  const { cwd = process.cwd(), outputEncoding = systemEncoding, env, shell = true, onlyCodeZero, closedInput } = option
  const [commandEntry, ...args] = Array.isArray(command) ? command : parseCommandArgs(command)
  log.info('App.spawnShell', { commandEntry, args, option: { cwd, outputEncoding } })

  const output: Record<'stdout' | 'stderr', string[]> = { stdout: [], stderr: [] }
  let stopped = false
  let child: ChildProcess | undefined
  const begun = performance.now()
  let heard = begun
  let flood = 0

  const program: Program = {
    async stop(patience) {
      log.info('App.spawnShell.stop')
      stopped = true
      // A shell that has just begun loses the signal on the way to its program.
      await pause(Math.max(0, begun + shellStart - performance.now()))
      const answer = child?.pid && (await endChild(child.pid, patience))
      if (answer) log.info('App.spawnShell.stop.taskkill', answer)
    },
    send(text) {
      log.info('App.spawnShell.send', text)
      child?.stdin?.write(text)
    },
    async result() {
      const failure = await finished
      const text = [...output.stdout, ...output.stderr].join('')
      if (failure) throw new Fault(`${failure} : ${text}`)
      return text
    },
  }

  function endFlood({ length }: string) {
    const now = performance.now()
    flood = Math.max(0, flood - (now - heard) * mostSteadily) + length
    heard = now
    if (flood < mostAtOnce) return
    flood = 0
    void endChild(child!.pid!)
  }

  const hear = (stream: 'stdout' | 'stderr') => {
    const decode = outputDecoder(outputEncoding)
    const tell = (text: string) => {
      if (!text) return
      log.info(`App.spawnShell.${stream}`, text)
      if (option.forgetful) endFlood(text)
      else output[stream].push(text)
      option[stream]?.(text, program)
    }
    child![stream]?.on('data', bytes => tell(decode(bytes)))
    return () => tell(decode())
  }

  async function run() {
    const line = [commandEntry, ...args]
    const stdio: StdioOptions = [closedInput ? 'ignore' : 'pipe', 'pipe', 'pipe']
    child = shell
      ? startChild(line.join(' '), [], { cwd, env, stdio, shell })
      : startChild(commandEntry, args, { cwd, env, stdio })
    if (child.pid) option.started?.(program)
    // Whoever writes to a program that has ended loses the text, nothing more.
    child.stdin?.on('error', () => {})
    const rest = [hear('stdout'), hear('stderr')]
    const end = await ended(child)
    for (const tellRest of rest) tellRest()
    log.info('App.spawnShell.exit', end)
    return end
  }

  /** Answers why the program failed, or nothing. */
  async function judge() {
    const failed = (code: number) => `command ${command} failed with code ${code}`
    const end = await run().catch(thrown => faultText(thrown))
    if (typeof end === 'string') {
      log.info('App.spawnShell.error', end)
      option.error?.(end, -1, program)
      return failed(-1)
    }
    const { code, signal } = end
    const fine = code === 0 || (!onlyCodeZero && (windows ? code === 1 : stopped && code === null))
    if (fine) return void option.success?.(program)
    // As shells do, a program that was ended by a signal gets a code that tells which.
    const shown = code ?? 128 + constants.signals[signal!]
    // One that was killed could not end its helpers itself, and they may hold much memory.
    const isKilled = Object.values(constants.signals).includes(shown - 128)
    if (!stopped && isKilled) await endChild(child!.pid!, 3000)
    option.error?.(failed(shown), shown, program)
    return failed(shown)
  }

  const finished = judge()
  return program
}

/** Waits until the program has ended and all it printed has been read. */
function ended(child: ChildProcess) {
  return new Promise<{ code: number | null; signal: NodeJS.Signals | null }>((resolve, reject) => {
    child.once('error', reject)
    child.once('exit', (code, signal) => {
      const end = () => resolve({ code, signal })
      // What it has left running in the background may hold its output open for ever.
      const timer = setTimeout(() => setImmediate(end), 1000)
      child.once('close', () => {
        clearTimeout(timer)
        end()
      })
    })
  })
}
