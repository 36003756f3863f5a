/** Ends what a killed host has left running. */
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { noteChildrenIn } from './children'
import { endGroup, isSameGroup } from './group'

export const notesFolder = (dataRoot: string) => join(dataRoot, 'running')

/** Call it before anything of the last run is taken up again; from then on this run is noted too. */
export async function endLeftovers(dataRoot: string) {
  const folder = notesFolder(dataRoot)
  await mkdir(folder, { recursive: true })
  await Promise.all(
    (await readdir(folder)).map(async name => {
      const path = join(folder, name)
      const start = await readFile(path, 'utf8').catch(() => '')
      if (start && isSameGroup(Number(name), start)) await endGroup(Number(name), 3000)
      await rm(path, { force: true })
    }),
  )
  noteChildrenIn(folder)
}
