/** The machine as the system identifies it, and the user agent made of that. */
import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { freemem, release, totalmem } from 'node:os'
import { join } from 'node:path'
import { AppConfig } from '../contract/config'
import { faultText } from '../contract/fault'
import type { PlatformArch, PlatformName } from '../contract/record'
import type { Log } from './log'
import { decodeOutput } from './output'

const names: Record<string, PlatformName> = { win32: 'win', darwin: 'osx', linux: 'linux' }
const processors: Record<string, PlatformArch> = { x64: 'x86', arm64: 'arm64' }

export const platformName = () => names[process.platform] ?? null
export const platformArch = () => processors[process.arch] ?? null

/** Computed at the first call, which waits for a system command; the log hears why a way of asking failed. */
export const platformVersion = once((log?: Log) => firstAnswer('platformVersion', versionProbes, '0.0.0', log))
export const platformUUID = once((log?: Log) => firstAnswer('platformUUID', machineProbes, '000000', log))

/** The machine's memory in bytes. */
export const platformMemory = () => ({ total: totalmem(), free: freemem() })

/** Tells outside services which installation asks. */
export const userAgent = (log?: Log) =>
  `Zavvo/${AppConfig.name}/${AppConfig.version} ` +
  `Platform/${platformName()}/${platformArch()}/${platformVersion(log)}/${platformUUID(log)}`

const run = (command: string) =>
  decodeOutput(execSync(command, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true }))
const system32 = join(process.env.SystemRoot || process.env.windir || 'C:\\Windows', 'System32')

function runSystemProgram(path: string, args: string) {
  const program = join(system32, path)
  if (!existsSync(program)) throw new Error(`${program} is missing`)
  return run(`"${program}" ${args}`)
}
const powershell = (script: string) =>
  runSystemProgram('WindowsPowerShell\\v1.0\\powershell.exe', `-command "${script}"`).trim()

type Probes = Record<PlatformName, (() => string)[]>

const versionProbes: Probes = {
  win: [
    () => release().trim(),
    () => powershell("(Get-ItemProperty 'HKLM:\\SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion').ReleaseId"),
  ],
  osx: [() => run('sw_vers -productVersion').trim()],
  linux: [() => linuxVersion(readFileSync('/etc/os-release', 'utf8'))],
}

const machineProbes: Probes = {
  win: [
    () => runSystemProgram('wbem\\wmic.exe', 'csproduct get UUID').split('\n')[1]?.trim() ?? '',
    () => powershell('(Get-CimInstance Win32_ComputerSystemProduct).UUID'),
  ],
  osx: [() => run('system_profiler SPHardwareDataType | grep UUID').split(': ')[1].trim()],
  linux: [() => readFileSync('/var/lib/dbus/machine-id', 'utf8').trim().toUpperCase()],
}

function linuxVersion(release: string) {
  const line = release.split('\n').find(line => line.includes('VERSION_ID'))
  if (!line) throw new Error('No VERSION_ID')
  return line
    .slice(line.indexOf('=') + 1)
    .trim()
    .replaceAll('"', '')
}

/** The first way of asking that does not fail decides, even when its answer is empty. */
function firstAnswer(name: string, probes: Probes, fallback: string, log?: Log) {
  for (const probe of probes[platformName()!] ?? []) {
    try {
      const value = probe()
      if (value) return value
      break
    } catch (thrown) {
      const output = decodeOutput((thrown as { stderr?: Buffer }).stderr ?? Buffer.alloc(0))
      log?.info('env.command.skip', (output || faultText(thrown)).split('\n')[0].trim() || undefined)
    }
  }
  log?.error(`env.${name}.error`)
  return fallback
}

function once<T, Args extends unknown[]>(compute: (...args: Args) => T) {
  let value: T | undefined
  return (...args: Args) => (value ??= compute(...args))
}
