/** Starts model servers, and follows each until it answers or is given up. */
import { Fault, faultText } from '../../contract/fault'
import type { ServerInfo } from '../../contract/record'
import { sleep } from '../lib/wait'
import { EnumServerStatus, type AnyServerRecord, type ServerRuntime } from './record'
import type { ServerRuntimes } from './runtimes'

const { STARTING, RUNNING, STOPPING, ERROR } = EnumServerStatus

/** How long a server may take until it answers its first ping, and the pause between two pings. */
const startTime = 300_000
const pingPause = 2_000

export type ServerStarts = ReturnType<typeof createServerStarts>

export function createServerStarts(
  { getServerRuntime, begin, openChannel, end }: ServerRuntimes,
  serverInfo: (record: AnyServerRecord) => Promise<ServerInfo>,
) {
  /** Starts of ComfyUI that calls wait for. */
  const waking = new Map<string, Promise<ServerInfo>>()

  /** The server has neither ended nor been stopped or started anew. */
  const isStarting = (runtime: ServerRuntime, { eventChannelName }: ServerInfo) =>
    runtime.status === STARTING && runtime.eventChannelName === eventChannelName

  async function launch(record: AnyServerRecord) {
    const runtime = begin(record)
    const info = await serverInfo(record)
    try {
      await $mapi.server.start(info)
    } catch (error) {
      if (isStarting(runtime, info)) end(runtime, ERROR)
      throw error
    }
    return info
  }

  const ping = (info: ServerInfo) => $mapi.server.ping(info).catch(() => false)

  async function followStart(runtime: ServerRuntime, info: ServerInfo) {
    const accepted = performance.now()
    while (true) {
      await sleep(pingPause)
      if (!isStarting(runtime, info)) return
      if (performance.now() - accepted > startTime) return giveUpStart(runtime, info)
      const answers = await ping(info)
      if (answers && isStarting(runtime, info)) runtime.status = RUNNING
    }
  }

  /** With its channel closed the end of the server does not hide the failure. */
  function giveUpStart(runtime: ServerRuntime, info: ServerInfo) {
    end(runtime, ERROR)
    $mapi.server.stop(info).catch(error => $mapi.log.error('Server.Stop.Error', faultText(error)))
  }

  /** Makes sure that ComfyUI answers, and that it is started only once for all who need it. */
  function wakeComfyUI(record: AnyServerRecord) {
    const awake = waking.get(record.key) ?? wake(record).finally(() => waking.delete(record.key))
    waking.set(record.key, awake)
    return awake
  }

  async function wake(record: AnyServerRecord): Promise<ServerInfo> {
    const runtime = getServerRuntime(record)
    const answers = await ping(await serverInfo(record))
    if (!answers && runtime.status !== STARTING) await launch(record)
    else if (!runtime.eventChannelName) openChannel(runtime)

    const info = await serverInfo(record)
    const limit = performance.now() + startTime
    while (!answers && !(await ping(info))) {
      // It has ended, or the user stops it.
      if (runtime.status !== STARTING) throw new Fault('ServerNotRunning')
      if (performance.now() > limit) {
        giveUpStart(runtime, info)
        throw new Fault('comfyui server start timeout')
      }
      await sleep(pingPause)
    }
    if (runtime.status !== STOPPING) runtime.status = RUNNING
    return info
  }

  return { launch, followStart, wakeComfyUI, ping }
}
