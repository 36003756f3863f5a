/**
 * Every program that we start leads a process group of its own, so that it can be ended with everything it started.
 * Helpers that it sends into groups of their own are known by a mark in their environment. Windows has no such groups;
 * there the system's taskkill ends the tree.
 */
import { execFile, execFileSync, spawnSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { faultText } from '../contract/fault'
import { decodeOutput } from './output'

export const windows = process.platform === 'win32'
const linux = process.platform === 'linux'

/** A program that we have started, with all that it starts in turn. */
export interface Group {
  leader: number
  /** When the leader began: with its number this names that process and no later one. */
  start: string
  mark: string
}

const markName = 'VELMORA_CHILD'

/** The mark for a new program, and the environment that carries it. */
export function newMark() {
  const mark = randomUUID()
  return { mark, markedEnv: { [markName]: mark } }
}

/**
 * Asks the group to end, and ends it by force when it has not done so after `patience` milliseconds. On Windows it is
 * ended by force at once; then the answer is what the system's command said.
 */
export async function endGroup(group: Group, patience = 10_000) {
  if (windows) return taskkill(group.leader)
  signal(group, 'SIGINT')
  const begin = Date.now()
  let asked = false
  while (lives(group)) {
    const waited = Date.now() - begin
    if (waited > patience) return void signal(group, 'SIGKILL')
    // What a shell has put in the background does not hear the interrupt.
    if (!asked && waited > 1000 && !startOf(group.leader)) asked = signal(group, 'SIGTERM')
    await pause(50)
  }
}

/** Ends the group at once, for when there is no time left to wait. */
export function killGroup(group: Group) {
  if (windows) spawnSync('taskkill', killArguments(group.leader), { windowsHide: true })
  else signal(group, 'SIGKILL')
}

/** Whether anything of the group still runs; what has ended but was not yet collected by its parent does not count. */
export const lives = (group: Group) => systemGroups(group).length > 0

/** When a running process began, in the system's own words, or the empty text. */
export function startOf(pid: number) {
  try {
    if (linux) return `${boot()} ${facts(pid).start}`
    return execFileSync('ps', ['-o', 'lstart=', '-p', String(pid)], { encoding: 'utf8' }).trim()
  } catch {
    return ''
  }
}

/** Answers whether there was anyone to hear it. */
const signal = (group: Group, name: NodeJS.Signals) => systemGroups(group).filter(id => send(id, name)).length > 0

function send(systemGroup: number, name: NodeJS.Signals | 0) {
  try {
    return process.kill(-systemGroup, name)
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

/** The groups that the system knows for ours: its leader's, and those that its helpers have made. */
function systemGroups({ leader, start, mark }: Group): number[] {
  const now = startOf(leader)
  if (!linux) return (!now || now === start) && send(leader, 0) ? [leader] : []
  const earliest = Number(start.split(' ')[1] ?? 0)
  const found = new Set<number>(now && now === start ? [leader] : [])
  for (const name of readdirSync('/proc')) {
    const pid = Number(name)
    if (!pid) continue
    try {
      const { group, start } = facts(pid)
      if (Number(start) >= earliest && !found.has(group) && isMarked(pid, mark)) found.add(group)
    } catch {
      // It has ended, or is another user's.
    }
  }
  return [...found]
}

const isMarked = (pid: number, mark: string) =>
  readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0').includes(`${markName}=${mark}`)

/** Fails for a process that has ended. */
function facts(pid: number) {
  const text = readFileSync(`/proc/${pid}/stat`, 'utf8')
  // The program's name, in parentheses, may itself hold blanks and parentheses.
  const fields = text.slice(text.lastIndexOf(')') + 2).split(' ')
  if (fields[0] === 'Z') throw new Error('Ended')
  return { group: Number(fields[2]), start: fields[19] }
}

const boot = () => readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
