/**
 * One running application for each data folder: a later start calls the first one forward, or waits for its end. Plain
 * JavaScript on Node's own modules, since it is also asked before anything is installed or built.
 */
import { createHash } from 'node:crypto'
import { linkSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'

/** Neither the browser nor we can work on such a drive. */
const noSockets = 'its drive takes no sockets, as those of Windows and most USB sticks do not'

/** Milliseconds after which a start says what it waits for. */
const longestSilence = 5000

const windows = process.platform === 'win32'

/**
 * Answers how to give the claim up, or what another instance says that holds it and has come forward. Ours is asked to
 * do so by `comeForward`; when it says nothing since it is ending, the later start waits for that and takes over.
 * @param {string} folder
 * @param {() => Promise<string | null>} comeForward
 * @returns {Promise<(() => void) | string>}
 */
export async function claimInstance(folder, comeForward) {
  const server = createServer(async caller => {
    caller.on('error', () => {})
    const answer = await comeForward()
    if (answer) caller.end(answer)
  })
  server.unref()
  const listen = path =>
    new Promise(resolve => server.once('error', () => resolve(false)).listen(path, () => resolve(true)))

  if (windows) {
    while (!(await listen(pipeOf(folder)))) {
      const answer = await callInstance(folder)
      if (answer) return answer
    }
    return () => void server.close()
  }

  const own = `instance-${process.pid}`
  const remove = (...names) => names.forEach(one => rmSync(join(folder, one), { force: true }))
  for (;;) {
    const numbers = numbersIn(folder)
    const last = Math.max(0, ...numbers)
    const answer = await callInstance(folder, last)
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
      linkSync(join(folder, own), join(folder, nameOf(last + 1)))
    } catch (error) {
      if (error.code === 'EEXIST') continue
      remove(own)
      throw error
    }
    remove(own, ...numbers.map(nameOf))
    return () => {
      server.close()
      remove(nameOf(last + 1))
    }
  }
}

/** What the instance says that comes forward, or nothing once there is none any more. */
export async function callInstance(folder, last = Math.max(0, ...numbersIn(folder))) {
  if (!windows && !last) return ''
  const instance = windows ? connect(pipeOf(folder)) : within(folder, () => connect(nameOf(last)))
  const word = setTimeout(
    () => console.log('Velmora is open already, but does not answer. Waiting until it does or has ended ...'),
    longestSilence,
  )
  const answer = await new Promise(resolve =>
    instance
      .on('data', answer => resolve(String(answer)))
      .on('error', () => resolve(''))
      .on('close', () => resolve('')),
  )
  clearTimeout(word)
  return answer
}

const pipeOf = folder => `\\\\.\\pipe\\velmora-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`

const nameOf = number => `instance.${number}`
const numbersIn = folder => readdirSync(folder).flatMap(name => Number(/^instance\.(\d+)$/.exec(name)?.[1] ?? []))

/** The system knows no long socket paths, but relative to its folder each is short. */
function within(folder, open) {
  const before = process.cwd()
  process.chdir(folder)
  try {
    return open()
  } finally {
    process.chdir(before)
  }
}
