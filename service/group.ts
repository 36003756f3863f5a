/**
 * Every program that we start leads a process group of its own, so that it can be ended with everything it started.
 * Windows has no such groups; there the system's taskkill ends the tree.
 */
import { execFile, execFileSync, spawnSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { faultText } from '../contract/fault'
import { decodeOutput } from './output'

export const windows = process.platform === 'win32'
const linux = process.platform === 'linux'

/** Carried by every program that we start and, as a rule, by what that starts in turn. */
export const mark = { VELMORA_CHILD: '1' }

/**
 * Asks the group to end, and ends it by force when it has not done so after `patience` milliseconds. On Windows it is
 * ended by force at once; then the answer is what the system's command said.
 */
export async function endGroup(leader: number, patience = 10_000) {
  if (windows) return taskkill(leader)
  signal(leader, 'SIGINT')
  const begin = Date.now()
  let asked = false
  while (lives(leader)) {
    const waited = Date.now() - begin
    if (waited > patience) return void signal(leader, 'SIGKILL')
    // What a shell has put in the background does not hear the interrupt.
    if (!asked && waited > 1000 && !startOf(leader)) asked = signal(leader, 'SIGTERM')
    await pause(50)
  }
}

/** Ends the group at once, for when there is no time left to wait. */
export function killGroup(leader: number) {
  if (windows) spawnSync('taskkill', killArguments(leader), { windowsHide: true })
  else signal(leader, 'SIGKILL')
}

/** Whether anything of the group still runs; what has ended but was not yet collected by its parent does not count. */
export function lives(leader: number) {
  return signal(leader, 0) && (!linux || members(leader).length > 0)
}

/** When a running process began, in the system's own words: with its number it names this process and no later one. */
export function startOf(pid: number) {
  try {
    if (linux) return `${boot()} ${facts(pid).start}`
    return execFileSync('ps', ['-o', 'lstart=', '-p', String(pid)], { encoding: 'utf8' }).trim()
  } catch {
    return ''
  }
}

/** Whether the group is still the one whose leader began at `start`, and not a later one with the same number. */
export function isSameGroup(leader: number, start: string) {
  const now = startOf(leader)
  return now ? now === start : linux && members(leader).some(isMarked)
}

/** Answers whether there was anyone to hear it. */
function signal(leader: number, name: NodeJS.Signals | 0) {
  try {
    return process.kill(-leader, name)
  } catch {
    return false
  }
}

const killArguments = (leader: number) => ['/pid', String(leader), '/T', '/F']

const taskkill = (leader: number) =>
  new Promise<{ err: string | null; stdout: string; stderr: string }>(resolve =>
    execFile('taskkill', killArguments(leader), { encoding: 'buffer', windowsHide: true }, (error, stdout, stderr) =>
      resolve({ err: error && faultText(error), stdout: decodeOutput(stdout), stderr: decodeOutput(stderr) }),
    ),
  )

const members = (leader: number) =>
  readdirSync('/proc')
    .map(Number)
    .filter(pid => {
      try {
        return pid > 0 && facts(pid).group === leader
      } catch {
        return false
      }
    })

function isMarked(pid: number) {
  try {
    return readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0').includes(`VELMORA_CHILD=${mark.VELMORA_CHILD}`)
  } catch {
    return false
  }
}

/** Fails for a process that has ended. */
function facts(pid: number) {
  const text = readFileSync(`/proc/${pid}/stat`, 'utf8')
  // The program's name, in parentheses, may itself hold blanks and parentheses.
  const fields = text.slice(text.lastIndexOf(')') + 2).split(' ')
  if (fields[0] === 'Z') throw new Error('Ended')
  return { group: Number(fields[2]), start: fields[19] }
}

const boot = () => readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
