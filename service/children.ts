/** The programs that this process has started: none of them outlives it. */
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { endGroup, killGroup, lives, newMark, startOf, windows, type Group } from './group'

/** By the leader's number. A group stays here as long as anything of it runs, even without its leader. */
const running = new Map<number, Group>()

let notes: string | null = null

/** Notes what runs in this folder, a file for each group, so that the next start can end what a crash leaves behind. */
export function noteChildrenIn(folder: string) {
  mkdirSync(folder, { recursive: true })
  notes = folder
  for (const group of running.values()) note(group)
}

export function startChild(command: string, args: string[], option: SpawnOptions): ChildProcess {
  const { mark, markedEnv } = newMark()
  // Python would hold back what it prints until the program ends.
  const env = { PYTHONUNBUFFERED: '1', ...process.env, ...option.env, ...markedEnv }
  const child = spawn(command, args, { ...option, env, detached: !windows, windowsHide: true })
  const leader = child.pid
  if (!leader) return child
  const group = { leader, start: windows ? '' : startOf(leader), mark }
  running.set(leader, group)
  note(group)
  child.once('exit', () => {
    if (windows || !lives(group)) forget(leader)
  })
  return child
}

/** Ends a program with everything it started, also when only the latter still runs. */
export async function endChild(leader: number, patience?: number) {
  const group = running.get(leader)
  if (!group) return
  const answer = await endGroup(group, patience)
  forget(leader)
  return answer
}

export async function endChildren() {
  await Promise.all([...running.keys()].map(leader => endChild(leader)))
}

process.on('exit', () => {
  for (const group of running.values()) {
    killGroup(group)
    forget(group.leader)
  }
})

function note(group: Group) {
  if (!notes || windows) return
  try {
    writeFileSync(join(notes, String(group.leader)), JSON.stringify(group))
  } catch {
    // A full disk does not keep programs from running.
  }
}

function forget(leader: number) {
  running.delete(leader)
  if (notes) rmSync(join(notes, String(leader)), { force: true })
}
