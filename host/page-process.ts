/** Gives each load of a page a process of its own, and ends it with the page. */
import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import type { FromHost, ToHost } from '../contract/page-process'
import type { PageRequests } from '../contract/request'
import { endNoted, notesFolder } from '../service/leftovers'
import type { DesktopWindow } from '../shell/types'
import { answer, ask } from './channels'
import { appEnv } from './env'

answer<PageRequests>({
  'page:process'(from) {
    if (!from) throw new Error('Only a page has a page process')
    return startPageProcess(from)
  },
})

interface PageProcess {
  window: DesktopWindow
  ended: Promise<void>
}

/** The processes of all pages, also of pages that were loaded anew since, until each has ended. */
const running = new Map<ChildProcess, PageProcess>()
let count = 0

const builtProgram = () => join(appEnv.appRoot, 'dist-host', 'page-process.js')

/** Answers the secret address under which the page reaches it. */
export function startPageProcess(window: DesktopWindow, program = builtProgram()) {
  for (const [child, { window: owner }] of running) if (owner === window) void end(child)
  const notes = join(notesFolder(appEnv.dataRoot), `page-${++count}`)
  const child = fork(program, [notes], { execArgv: [], serialization: 'advanced' })
  const forget = window.on('closed', () => end(child))
  return new Promise<string>((resolve, reject) => {
    child.on('message', (message: ToHost) => {
      if (message.type === 'ready') resolve(message.address)
      else void serve(child, message)
    })
    running.set(child, { window, ended: untilEnded() })

    async function untilEnded() {
      await once(child, 'exit').catch(reject)
      reject(new Error('The page process has ended'))
      // One that has crashed could not end its programs itself.
      await endNoted(notes)
      running.delete(child)
      forget()
    }
  })
}

/** Ends all of them with everything they have started, and waits for that. */
export async function stopPageProcesses() {
  await Promise.all([...running.keys()].map(end))
}

/** Never by a signal: the process has programs of its own to end. */
async function end(child: ChildProcess) {
  tell(child, { type: 'end' })
  await running.get(child)?.ended
}

async function serve(child: ChildProcess, message: Exclude<ToHost, { type: 'ready' }>) {
  if (message.type === 'hubRoot') {
    // A full disk makes the asking fail; the page then learns of it when it saves.
    const value = await ask('config:get', 'hubRoot', '').catch(() => '')
    return tell(child, { type: 'answer', id: message.id, value })
  }
  if (message.type === 'hubMade') {
    // What is not listed stays for good, but can be used.
    await ask('db:listMade', message.path)
      .catch(error => ask('log:error', 'HubFiles.List.Error', String(error)))
      .catch(() => {})
    return tell(child, { type: 'answer', id: message.id, value: '' })
  }
  for (const [level, label, data] of message.entries) ask(`log:${level}`, label, data).catch(() => {})
}

function tell(child: ChildProcess, message: FromHost) {
  if (child.connected) child.send(message, () => {})
}
