/** What pages ask of model servers. */
import { Fault, faultText } from '../../contract/fault'
import type { GpuInfo, ServerInfo } from '../../contract/record'
import type { ServerRequests } from '../../contract/request'
import { answer } from '../channels'
import { log } from '../log'
import { quitState } from '../quit'
import { changeRecord, removeRecord, saveRecord } from './records'
import {
  callFunction,
  cancelCalls,
  errorToText,
  forgetServer,
  getModule,
  isSupported,
  listStarted,
  startServer,
  stopServer,
} from './registry'
import { appendRunLog } from './run-log'
import { speak } from './speech'

type Operation = 'start' | 'ping' | 'stop' | 'cancel' | 'config'

/**
 * These go through the registry; `ping` and `config` have no entry here and call the module
 * directly.
 */
const works: Partial<Record<Operation, (server: ServerInfo) => Promise<void>>> = {
  start: startServer,
  stop: stopServer,
  cancel: cancelCalls,
}

/** Runs an operation of the server's module; the log gets the whole failure, the page its text. */
async function operate(server: ServerInfo, name: Operation): Promise<any> {
  // Outside the try: a module that cannot be loaded fails with its own error, which is not logged
  // here.
  const module = await getModule(server)
  try {
    // Checked for the registry's operations too, so a module without `start` fails here before
    // startServer is called.
    if (!module[name]) throw new Fault(`MethodNotFound : ${name}`)
    // A function from `works` answers a promise, so the right side runs only where there is no
    // entry. The await keeps a rejection inside this try.
    return await (works[name]?.(server) ?? module[name]())
  } catch (thrown) {
    log.error(`mapi.server.${name}.error`, errorToText(thrown))
    throw new Fault(faultText(thrown))
  }
}

/** Whoever wants to know why a server did not start looks into its own log. */
async function start(server: ServerInfo) {
  try {
    return await operate(server, 'start')
  } catch (thrown) {
    // The failure is thrown on either way; a server without a log file just gets no line.
    if (server.logFile) appendRunLog(server.logFile, `${faultText(thrown)}\n`)
    throw thrown
  }
}

async function listGpus(): Promise<GpuInfo[]> {
  try {
    const { graphics } = await import('systeminformation')
    const { controllers } = await graphics()
    // The id is the place in the list, as text. Memory is divided by 1024 and rounded up: 8188
    // gives 8, 8193 gives 9, and an unknown size gives 0.
    return controllers.map(({ model, vram }, place) => ({
      id: String(place),
      name: model,
      size: Math.ceil((vram ?? 0) / 1024),
    }))
  } catch (thrown) {
    log.error('getGpuInfo', thrown)
    // To the page a failed query looks the same as a computer without graphics cards.
    return []
  }
}

answer<ServerRequests>({
  'server:listGpus': listGpus,
  'server:runningServerCount': (_from, count) => {
    // Without a count this only reads. Zero has to be stored as well, since quit refuses while the
    // number is above it.
    if (count != null) quitState.runningServers = count
    return quitState.runningServers
  },
  'server:isSupport': (_from, server) => isSupported(server),
  'server:start': (_from, server) => start(server),
  'server:ping': (_from, server) => operate(server, 'ping'),
  'server:stop': (_from, server) => operate(server, 'stop'),
  'server:listStarted': () => listStarted(),
  'server:cancel': (_from, server) => operate(server, 'cancel'),
  'server:deletes': async (_from, server) => {
    // The page hears true only once the server is forgotten; a failure rejects instead.
    await forgetServer(server)
    return true
  },
  'server:config': (_from, server) => operate(server, 'config'),
  'server:callFunction': async (_from, server, method, data, option) => {
    const module = await getModule(server)
    // An unknown method rejects the request, whereas a method that fails is answered below with
    // code -1. The name comes from the page and may also hit a field that is no function.
    if (typeof module[method] !== 'function') throw new Fault(`MethodNotFound : ${method}`)
    try {
      return await callFunction(server, method, data, option)
    } catch (thrown) {
      const error = errorToText(thrown)
      log.error('mapi.server.callFunction.error', {
        type: typeof thrown,
        error,
        serverInfo: server,
        method,
        data,
        option,
      })
      return { code: -1, msg: faultText(thrown) }
    }
  },
  'server:apiVoiceTest': async (_from, config, text) => {
    try {
      // An empty text is replaced by the sample sentence too, not only a missing one.
      const url = await speak(config, text || '你好，这是一段语音试听。')
      return { code: 0, msg: 'ok', data: { url } }
    } catch (thrown) {
      return { code: -1, msg: faultText(thrown) }
    }
  },
  'server:saveRecord': (_from, record) => saveRecord(record, 'first'),
  'server:changeRecord': (_from, key, change) => changeRecord(key, change),
  'server:removeRecord': (_from, key) => void removeRecord(key),
})
