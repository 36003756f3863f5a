/** The programs that this process has started: none of them outlives it. */
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { endGroup, isSameGroup, killGroup, lives, mark, startOf, windows } from './group'

/** When each group's leader began. A group stays here as long as anything of it runs, even without its leader. */
const running = new Map<number, string>()

let notes: string | null = null

/** Notes what runs in this folder, a file for each group, so that the next start can end what a crash leaves behind. */
export function noteChildrenIn(folder: string) {
  mkdirSync(folder, { recursive: true })
  notes = folder
  for (const [leader, start] of running) note(leader, start)
}

export function startChild(command: string, args: string[], option: SpawnOptions): ChildProcess {
  const env = { ...process.env, ...option.env, ...mark }
  const child = spawn(command, args, { ...option, env, detached: !windows, windowsHide: true })
  const leader = child.pid
  if (!leader) return child
  const start = windows ? '' : startOf(leader)
  running.set(leader, start)
  note(leader, start)
  child.once('exit', () => {
    if (windows || !lives(leader)) forget(leader)
  })
  return child
}

/** Ends a program with everything it started, also when only the latter still runs. */
export async function endChild(leader: number, patience?: number) {
  const start = running.get(leader)
  if (start === undefined) return
  const answer = windows || isSameGroup(leader, start) ? await endGroup(leader, patience) : undefined
  forget(leader)
  return answer
}

export async function endChildren() {
  await Promise.all([...running.keys()].map(leader => endChild(leader)))
}

process.on('exit', () => {
  for (const [leader, start] of running) {
    if (windows || isSameGroup(leader, start)) killGroup(leader)
    forget(leader)
  }
})

function note(leader: number, start: string) {
  if (!notes || windows) return
  try {
    writeFileSync(join(notes, String(leader)), start)
  } catch {
    // A full disk does not keep programs from running.
  }
}

function forget(leader: number) {
  running.delete(leader)
  if (notes) rmSync(join(notes, String(leader)), { force: true })
}
