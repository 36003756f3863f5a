/** The Node.js program that works for one load of one page: files, programs, archives and requests. */
import { setTimeout as pause } from 'node:timers/promises'
import type { AppEnv } from '../../contract/record'
import { endChildren, noteChildrenIn } from '../../service/children'
import { listen } from '../../service/socket'
import { createPeer, type Peer } from '../wire'
import { hubRoot, listMade, log, logged, onEnd, tellAddress } from './host'
import { createServices, type Services } from './services'

const [, , notesFolder] = process.argv
if (notesFolder) noteChildrenIn(notesFolder)

let known: AppEnv | null = null
let tellEnv: (env: AppEnv) => void
const firstEnv = new Promise<AppEnv>(resolve => (tellEnv = resolve))

const services = createServices({
  env: async () => known ?? firstEnv,
  envNow() {
    if (!known) throw new Error('AppEnv is not known yet')
    return known
  },
  hubRoot,
  listMade,
  log,
})

function answer(name: string, args: unknown[]) {
  if (name === 'env') {
    known = args[0] as AppEnv
    return tellEnv(known)
  }
  const [group, operation] = name.split('.') as [keyof Services, string]
  return (services[group] as Record<string, (...args: unknown[]) => unknown>)[operation](...args)
}

let peer: Peer | undefined
let ending = false

/** The page is gone. What it has asked for last, such as saving a file, is still finished; its programs are ended. */
async function end() {
  if (ending) return
  ending = true
  peer?.close()
  await Promise.race([Promise.all([endChildren(), peer?.idle()]), pause(10_000)])
  await Promise.race([logged(), pause(1000)])
  process.exit()
}

onEnd(end)
process.on('SIGTERM', end)
process.on('SIGHUP', end)
// Ctrl+C reaches every process of the terminal; whether the application ends is for the host to say.
process.on('SIGINT', () => {})
// A failure that nobody waits for must not take the page's other work with it.
process.on('uncaughtException', error => log.error('PageProcess.error', error))

const { address } = await listen(
  socket => {
    peer = createPeer(frame => socket.send(frame), answer)
    socket.on('message', (data, isBinary) => peer!.receive(isBinary ? (data as Buffer) : String(data)))
    socket.on('error', error => log.error('PageProcess.socket.error', error))
    socket.on('close', end)
  },
  () => !peer,
)
tellAddress(address)
