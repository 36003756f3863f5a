/** Ends what a process that was killed has left running. */
import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { noteChildrenIn } from './children'
import { endGroup, startOf, type Group } from './group'

export const notesFolder = (dataRoot: string) => join(dataRoot, 'running')

/** Names a running process and no later one. */
const processName = (pid: number) => `process ${pid} ${startOf(pid)}`

/** Call it before anything of the last run is taken up again; from then on this run is noted too. */
export async function endLeftovers(dataRoot: string) {
  const folder = notesFolder(dataRoot)
  const host = join(folder, 'host')
  const noted = await readFile(host, 'utf8').catch(() => '')
  // When the host that has noted them still runs, nothing is left over: the data folder was copied from its own.
  if (noted && noted === processName(Number(noted.split(' ')[1]))) await rm(folder, { recursive: true })
  else await endNoted(folder)
  noteChildrenIn(folder)
  // A full disk does not keep the application from starting.
  await writeFile(host, processName(process.pid)).catch(() => {})
}

/** Ends every program that is noted in this folder, or in one below it, and removes the folder. */
export async function endNoted(folder: string) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  await Promise.all(
    entries.map(async entry => {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) return endNoted(path)
      const group = await readGroup(path)
      if (group) await endGroup(group, 3000)
    }),
  )
  await rm(folder, { recursive: true, force: true })
}

/** A crash may have cut the note short. */
async function readGroup(path: string): Promise<Group | null> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return null
  }
}
