/** Gives each load of a page a process of its own, and ends it with the page. */
import { fork, type ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import type { FromHost, ToHost } from '../contract/page-process'
import type { PageRequests } from '../contract/request'
import { notesFolder } from '../service/leftovers'
import type { DesktopWindow } from '../shell/types'
import { answer, ask } from './channels'
import { appEnv } from './env'

answer<PageRequests>({
  'page:process'(from) {
    if (!from) throw new Error('Only a page has a page process')
    return startPageProcess(from)
  },
})

/** Those of earlier loads, too, as long as they have not ended. */
const running = new Map<ChildProcess, DesktopWindow>()

const builtProgram = () => join(appEnv.appRoot, 'dist-host', 'page-process.js')

/** Answers the secret address under which the page reaches it. */
export function startPageProcess(window: DesktopWindow, program = builtProgram()) {
  for (const [child, owner] of running) if (owner === window) end(child)
  const child = fork(program, [notesFolder(appEnv.dataRoot)], { execArgv: [], serialization: 'advanced' })
  running.set(child, window)
  const forget = window.on('closed', () => end(child))
  return new Promise<string>((resolve, reject) => {
    child.on('message', (message: ToHost) => {
      if (message.type === 'ready') resolve(message.address)
      else void serve(child, message)
    })
    child.once('error', reject)
    child.once('exit', () => {
      running.delete(child)
      forget()
      reject(new Error('The page process has ended'))
    })
  })
}

/** Ends all of them with everything they have started, and waits for that. */
export async function stopPageProcesses() {
  await Promise.all([...running.keys()].map(end))
}

/** Never by a signal: the process has programs of its own to end. */
const end = (child: ChildProcess) =>
  new Promise<void>(resolve => {
    if (!running.has(child)) return resolve()
    child.once('exit', () => resolve())
    tell(child, { type: 'end' })
  })

async function serve(child: ChildProcess, message: Exclude<ToHost, { type: 'ready' }>) {
  if (message.type === 'hubRoot') {
    const value = await ask('config:get', 'hubRoot', '')
    return tell(child, { type: 'hubRoot', id: message.id, value })
  }
  for (const [level, label, data] of message.entries) ask(`log:${level}`, label, data).catch(() => {})
}

function tell(child: ChildProcess, message: FromHost) {
  if (child.connected) child.send(message, () => {})
}
