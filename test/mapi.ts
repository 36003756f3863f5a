/**
 * For tests of page code: `$mapi` and `__page` over the real host and its services, in this one process, without a
 * browser. Import it before the code under test. The data root is a temporary folder, or the one that
 * `VELMORA_TEST_ROOT` names.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { Worker as NodeWorker } from 'node:worker_threads'
import { createPinia, setActivePinia } from 'pinia'
import { createBridge } from '../bridge'
import { createPageEnv } from '../bridge/env'
import { createPage } from '../bridge/page'
import { createReceiver } from '../bridge/receive'
import type { HostLink } from '../contract/link'
import { answerRequest } from '../host/channels'
import '../host/config'
import { db } from '../host/db'
import { appEnv } from '../host/env'
import { log } from '../host/log'
import { runtime } from '../host/runtime'
import '../host/secret'
import '../host/server/channels'
import { file, shell } from '../host/services'
import '../host/storage'
import '../host/account'
import '../host/workflow'
import { maker } from '../service/maker'
import { MiscService } from '../service/misc'
import { resourcesFolder } from '../service/shell'
import { platformArch, platformName } from '../service/platform'
import type { DesktopWindow } from '../shell/types'

const given = process.env.VELMORA_TEST_ROOT
const root = given || mkdtempSync(join(tmpdir(), 'velmora-page-'))
export const dataRoot = join(root, 'data')
mkdirSync(join(dataRoot, 'logs'), { recursive: true })
Object.assign(appEnv, { isInit: true, appRoot: process.cwd(), userData: root, dataRoot, dataRootDefault: dataRoot })
if (!given) {
  const { afterAll } = await import('vitest')
  afterAll(async () => {
    await shell.stopAll()
    rmSync(root, { recursive: true, force: true })
  })
}
await db.init()
// Browsers have it; here the test run hears of what nobody caught.
globalThis.reportError ??= error => void Promise.reject(error)

globalThis.sessionStorage ??= {} as Storage
globalThis.addEventListener ??= () => {}

/** Browsers have workers of their own. This one takes a script as a data address. */
globalThis.Worker ??= class {
  onmessage = (_event: { data: unknown }) => {}
  onerror = (_event: { message: string }) => {}
  private thread: NodeWorker
  constructor(address: string) {
    const script = decodeURIComponent(address.slice(address.indexOf(',') + 1))
    const ends = `const { parentPort } = require('node:worker_threads'); let onmessage
      parentPort.on('message', data => onmessage({ data })); const postMessage = data => parentPort.postMessage(data)`
    this.thread = new NodeWorker(`${ends}; ${script}`, { eval: true })
    this.thread.on('message', data => this.onmessage({ data }))
    this.thread.on('error', ({ message }) => this.onerror({ message }))
  }
  postMessage = (data: unknown) => this.thread.postMessage(data)
  terminate = () => this.thread.terminate()
} as unknown as typeof Worker

/** What crosses to another process arrives as a copy. */
const crossing = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))

/** Opens the main window's page; the one before it is gone, as after a reload. Its stores are new. */
export function openPage() {
  const listeners = new Set<(channel: string, data: any) => void>()
  const link: HostLink = {
    facts: {
      platformName: platformName(),
      platformArch: platformArch(),
      packaged: false,
      userAgent: shell.getUserAgent(),
      networkInterfaces: [],
      site: '',
    },
    connected: Promise.resolve(),
    async request(channel, args) {
      while (args.length && args.at(-1) === undefined) args = args.slice(0, -1)
      return crossing(await answerRequest(channel, null, crossing(args)))
    },
    send: (channel, data) => listeners.forEach(listener => listener(channel, crossing(data))),
    receive: () => {},
  }
  const env = createPageEnv()
  env.adopt(appEnv)
  const extraPathResolve = async (path: string) => resolve(resourcesFolder(), 'extra', path)
  const worker = {
    file,
    shell: { ...shell, extraPathResolve },
    misc: MiscService,
    log: { collect: log.collect },
    maker,
  }
  globalThis.$mapi = createBridge(link, env, worker as unknown as Parameters<typeof createBridge>[2])
  globalThis.__page = createPage(link)
  const receive = createReceiver(globalThis.__page, env, link)
  runtime.mainWindow = {
    on: (_event: string, listener: (channel: string, data: any) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    send: message => void queueMicrotask(() => receive(crossing(message))),
  } as Partial<DesktopWindow> as DesktopWindow
  setActivePinia(createPinia())
}

openPage()
