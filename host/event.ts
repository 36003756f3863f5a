/** How the host talks to its pages: messages, broadcasts, channel data, and calls of what a page has registered. */
import type {
  BroadcastOption,
  CallPageOption,
  MainProcessMessage,
  MessageData,
  MessageType,
  PageCalls,
} from '../contract/message'
import type { Result } from '../contract/record'
import type { EventRequests } from '../contract/request'
import { StrUtil } from '../service/text'
import type { DesktopWindow } from '../shell/types'
import { answer } from './channels'
import { runtime, windowByName } from './runtime'

/** A window's name, "main" for the main window, or the window itself. */
export type Target = string | DesktopWindow

const find = (target: Target) => (typeof target === 'string' ? windowByName(target) : target)

/** Answers whether there was a window to send to. */
export function send<T extends MessageType>(
  target: Target,
  type: T,
  data: MessageData[T],
  id = StrUtil.randomString(32),
): boolean {
  const window = find(target)
  window?.send({ id, type, data: data ?? {} } as MainProcessMessage)
  return window !== null
}

export function broadcast(type: string, data: unknown = {}, option: BroadcastOption = {}) {
  const { limit = false, scopes = [], pages = [] } = option
  const targets: Target[] = pages.length
    ? pages
    : [
        ...(!limit || scopes.includes('main') ? ['main'] : []),
        ...(!limit || scopes.includes('pages') ? runtime.windows.map(({ window }) => window) : []),
      ]
  for (const target of targets) send(target, 'BROADCAST', { type, data })
}

/** Data for a channel that the main window's page has registered. */
export function sendChannel(channel: string, data: unknown) {
  send('main', 'CHANNEL', { channel, data })
}

/** Calls what a page has registered under `type`; a failure is an answer, never thrown. */
export const callPage = <Name extends keyof PageCalls>(target: Target, type: Name, data: PageCalls[Name]) =>
  call(target, type, data)

/** The same for whatever pages of others have registered. */
async function call(target: Target, type: string, data: unknown, option: CallPageOption = {}): Promise<Result> {
  const { waitReadyTimeout = 10_000, timeout = 60_000 } = option
  const window = find(target)
  if (!window) return { code: -1, msg: 'send failed' }
  const id = StrUtil.randomString(32)
  return new Promise(resolve => {
    const end = (result: Result) => {
      clearTimeout(timer)
      forget()
      resolve(result)
    }
    const timer = setTimeout(end, timeout, { code: -1, msg: 'timeout' })
    const forget = window.on('message', (channel, result) => {
      if (channel === `event:callPage:${id}`) end(result)
    })
    send(window, 'CALL_PAGE', { type, data, option: { waitReadyTimeout } }, id)
  })
}

const listeners = new Map<string, ((data: any) => void)[]>()

/** Hears what pages send with `channelSend`. */
function onChannel(channel: string, listener: (data: any) => void) {
  listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
}

function offChannel(channel: string, listener: (data: any) => void) {
  const left = (listeners.get(channel) ?? []).filter(one => one !== listener)
  if (left.length) listeners.set(channel, left)
  else listeners.delete(channel)
}

answer<EventRequests>({
  'event:send': (_from, target, type, data) => void send(target, type, data),
  'event:callPage': (_from, target, type, data, option) => call(target, type, data, option),
  'event:channelSend': (_from, channel, data) => listeners.get(channel)?.forEach(listener => listener(data)),
})

/** The bus as model-server modules see it. */
export const event = { broadcast, send, sendRaw: send, sendChannel, callPage: call, onChannel, offChannel }
