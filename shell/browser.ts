/** The browser as a program: found, started, and spoken to over its DevTools pipe. */
import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { Fault } from '../contract/fault'
import { findBrowser } from './find-browser.mjs'

type Listener = (params: any) => void

/** What a page still owes an answer when it crashes fails with this text, but not before the page is loaded again. */
export const pageCrashed = 'The page has crashed'

/** The conversation with one page, or with the browser itself. */
export interface Session {
  send(method: string, params?: object): Promise<any>
  on(method: string, listener: Listener): void
}

export interface Browser extends Session {
  pid: number
  session(id: string): Session
  /** Settles when the browser has ended. */
  ended: Promise<void>
  /** Settles when its helpers have ended, too, which write into its profile a little longer. */
  gone: Promise<void>
  /** Ends it at once, with all its pages. */
  kill(): void
  /** The last it said on its error output. */
  complaints(): string
}

/** The browser's program. */
export function browserProgram(): string {
  const { path, missing } = findBrowser()
  if (!path) throw new Fault(missing!)
  return path
}

/** What every start of it needs on this system. */
export const systemFlags = [
  ...(process.platform === 'linux' ? ['--ozone-platform=x11'] : []),
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
]

/** Answers at once; commands wait until the browser is up, and fail when it does not come up. */
export function startBrowser(args: string[]): Browser {
  const child = spawn(browserProgram(), ['--remote-debugging-pipe', ...args], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  })
  // Many and harmless; the last ones matter only when it ends at once.
  let complaints = ''
  child.stderr!.on('data', text => (complaints = (complaints + text).slice(-2000)))
  const ended = new Promise<void>(resolve => {
    child.once('exit', () => resolve())
    child.once('error', error => {
      complaints += String(error)
      resolve()
    })
  })
  const gone = new Promise<void>(resolve => child.once('close', () => resolve()))

  const pipe = speak(child.stdio[3] as Writable, child.stdio[4] as Readable)
  void ended.then(pipe.close)
  return {
    ...pipe.session(),
    pid: child.pid ?? 0,
    session: pipe.session,
    ended,
    gone,
    kill: () => void child.kill('SIGKILL'),
    complaints: () => complaints.trim(),
  }
}

/** A longer one makes the browser close its pipe, and so end. In bytes. */
const longestCommand = 100_000_000

interface Call {
  method: string
  resolve: (result: any) => void
  reject: (error: Error) => void
}

/** Commands and events are JSON texts, each closed by a zero byte. */
function speak(output: Writable, input: Readable) {
  const waiting = new Map<number, Call>()
  const listeners = new Map<string, Listener[]>()
  let lastId = 0
  let open = true
  let parts: Buffer[] = []

  function take(text: string) {
    const { id, result, error, method, params, sessionId } = JSON.parse(text)
    if (!id) return listeners.get(`${sessionId ?? ''} ${method}`)?.forEach(listener => listener(params))
    const call = waiting.get(id)
    waiting.delete(id)
    if (error?.message === 'Target crashed') call?.reject(new Fault(pageCrashed))
    else if (error) call?.reject(new Error(`${call.method}: ${error.message}`))
    else call?.resolve(result)
  }

  input.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      take(Buffer.concat([...parts, chunk.subarray(start, end)]).toString())
      parts = []
      start = end + 1
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
  // A browser that ends tears the pipe; `ended` tells it.
  input.on('error', () => {})
  output.on('error', () => {})

  return {
    close() {
      open = false
      for (const call of waiting.values()) call.reject(new Error('The browser has ended'))
      waiting.clear()
    },
    session: (sessionId?: string): Session => ({
      send: (method, params = {}) =>
        new Promise((resolve, reject) => {
          if (!open) return reject(new Error('The browser has ended'))
          const id = ++lastId
          const command = Buffer.from(`${JSON.stringify({ id, method, params, sessionId })}\0`)
          if (command.length > longestCommand) return reject(new Fault(`${method}: too large for the browser`))
          waiting.set(id, { method, resolve, reject })
          output.write(command)
        }),
      on(method, listener) {
        const key = `${sessionId ?? ''} ${method}`
        listeners.set(key, [...(listeners.get(key) ?? []), listener])
      },
    }),
  }
}
