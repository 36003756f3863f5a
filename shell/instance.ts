/** One running application for each data folder: a later start calls the first one forward. */
import { createHash } from 'node:crypto'
import { linkSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The system cuts off longer socket paths. */
const longestFolder = 80

/** Answers how to give the claim up, or null when another instance holds it; that one has then been told. */
export async function claimInstance(folder: string, onSecondLaunch: () => void): Promise<(() => void) | null> {
  const server = createServer(caller => {
    caller.on('error', () => {}).end()
    onSecondLaunch()
  })
  server.unref()
  const listen = (path: string) =>
    new Promise<boolean>(resolve => server.once('error', () => resolve(false)).listen(path, () => resolve(true)))

  const key = createHash('sha256').update(folder).digest('hex').slice(0, 16)
  if (process.platform === 'win32') {
    const pipe = `\\\\.\\pipe\\velmora-${key}`
    while (!(await listen(pipe))) if (await callForward(pipe)) return null
    return () => void server.close()
  }

  const place = folder.length > longestFolder ? join(tmpdir(), `velmora-${key}`) : folder
  mkdirSync(place, { recursive: true, mode: 0o700 })
  const own = join(place, `instance-${process.pid}`)
  const path = (number: number) => join(place, `instance.${number}`)
  rmSync(own, { force: true })
  if (!(await listen(own))) throw new Error(`No socket can be made in ${place}`)
  for (;;) {
    const numbers = readdirSync(place).flatMap(name => Number(/^instance\.(\d+)$/.exec(name)?.[1] ?? []))
    const last = Math.max(0, ...numbers)
    if (last && (await callForward(path(last)))) {
      server.close()
      return null
    }
    // The next number, not the dead one's: of two starts that found it dead, only one can make the new name.
    try {
      linkSync(own, path(last + 1))
    } catch {
      continue
    }
    for (const left of [own, ...numbers.map(path)]) rmSync(left, { force: true })
    return () => {
      server.close()
      rmSync(path(last + 1), { force: true })
    }
  }
}

/** Whether somebody listens there, who then comes forward. */
function callForward(path: string) {
  return new Promise<boolean>(resolve => {
    const call = connect(path, () => {
      call.end()
      resolve(true)
    })
    call.on('error', () => resolve(false))
  })
}
