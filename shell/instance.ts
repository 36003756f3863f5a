/** One running application for each data folder: a later start calls the first one forward, or waits for its end. */
import { createHash } from 'node:crypto'
import { linkSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'

/** Neither the browser nor we can work on such a drive. */
const noSockets = 'its drive takes no sockets, as those of Windows and most USB sticks do not'

/**
 * Answers how to give the claim up, or what another instance says that holds it and has come forward. Ours is asked to
 * do so by `comeForward`; when it says nothing since it is ending, the later start waits for that and takes over.
 */
export async function claimInstance(
  folder: string,
  comeForward: () => Promise<string | null>,
): Promise<(() => void) | string> {
  const server = createServer(async caller => {
    caller.on('error', () => {})
    const answer = await comeForward()
    if (answer) caller.end(answer)
  })
  server.unref()
  const listen = (path: string) =>
    new Promise<boolean>(resolve => server.once('error', () => resolve(false)).listen(path, () => resolve(true)))

  if (process.platform === 'win32') {
    const key = createHash('sha256').update(folder).digest('hex').slice(0, 16)
    const pipe = `\\\\.\\pipe\\velmora-${key}`
    while (!(await listen(pipe))) {
      const answer = await call(() => connect(pipe))
      if (answer) return answer
    }
    return () => void server.close()
  }

  const own = `instance-${process.pid}`
  const name = (number: number) => `instance.${number}`
  const remove = (...names: string[]) => names.forEach(one => rmSync(join(folder, one), { force: true }))
  for (;;) {
    const numbers = readdirSync(folder).flatMap(name => Number(/^instance\.(\d+)$/.exec(name)?.[1] ?? []))
    const last = Math.max(0, ...numbers)
    const answer = last && (await call(() => within(folder, () => connect(name(last)))))
    if (answer) {
      server.close()
      remove(own)
      return answer
    }
    if (!server.listening) {
      remove(own)
      if (!(await within(folder, () => listen(own)))) throw new Error(noSockets)
    }
    // The next number, not the dead one's: of two starts that found it dead, only one can make the new name.
    try {
      linkSync(join(folder, own), join(folder, name(last + 1)))
    } catch {
      continue
    }
    remove(own, ...numbers.map(name))
    return () => {
      server.close()
      remove(name(last + 1))
    }
  }
}

/** The system knows no long socket paths, but relative to its folder each is short. */
function within<T>(folder: string, open: () => T): T {
  const before = process.cwd()
  process.chdir(folder)
  try {
    return open()
  } finally {
    process.chdir(before)
  }
}

/** What the instance says that comes forward, or nothing once there is none any more. */
function call(open: () => ReturnType<typeof connect>) {
  return new Promise<string>(resolve =>
    open()
      .on('data', answer => resolve(String(answer)))
      .on('error', () => resolve(''))
      .on('close', () => resolve('')),
  )
}
