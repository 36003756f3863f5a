/** Takes the host's messages and hands them to what the page has registered. */
import { faultText } from '../contract/fault'
import type { HostLink } from '../contract/link'
import type { MainProcessMessage, MessageData } from '../contract/message'
import type { Result } from '../contract/record'
import type { PageEnv } from './env'
import type { Listener, PageApi, PageCallHandler } from './page'

const own = <T>(table: Record<string, T> | undefined, name: string): T | undefined =>
  table && Object.hasOwn(table, name) ? table[name] : undefined

/** A failure is the listener's own: the page hears of it as of any other that nobody caught. */
function tell(listener: Listener | undefined, data: unknown) {
  try {
    listener?.(data)
  } catch (error) {
    reportError(error)
  }
}

export function createReceiver(page: PageApi, env: PageEnv, link: Pick<HostLink, 'send'>) {
  /** Looks for what was not registered yet, in the order of the calls. */
  let looks: (() => boolean)[] = []

  return (message: MainProcessMessage) => {
    switch (message.type) {
      case 'APP_READY':
        return env.adopt(message.data.AppEnv)
      case 'CALL_PAGE':
        return call(message.data, result => link.send(`event:callPage:${message.id}`, result), message)
      case 'CHANNEL':
        return tell(own(page.channel, message.data.channel), message.data.data)
      case 'BROADCAST':
        for (const listener of own(page.broadcastListeners, message.data.type) ?? []) tell(listener, message.data.data)
        return
      default:
        console.warn('UnknownMainProcessMessage', JSON.stringify(message))
    }
  }

  function lookAgain() {
    looks = looks.filter(look => !look())
    if (looks.length) setTimeout(lookAgain, 10)
  }

  function call(request: MessageData['CALL_PAGE'], answer: (result: Result) => void, message: unknown) {
    const { type, data } = request
    const option = { waitReadyTimeout: 10_000, ...request.option }
    if (!page.callPage) {
      console.warn('CALL_PAGE.Failed', JSON.stringify(message))
      return answer({ code: -1, msg: 'error' })
    }
    const arrived = Date.now()
    const look = () => {
      const handler = own(page.callPage, type)
      const waits = !handler && option.waitReadyTimeout > 0
      if (waits && Date.now() - arrived <= option.waitReadyTimeout) return false
      if (handler) void run(handler, data, answer)
      else {
        console.warn(waits ? 'CALL_PAGE.Timeout' : 'CALL_PAGE.NotFound', type, { type, data, option })
        answer({ code: -1, msg: waits ? 'timeout' : 'event not found' })
      }
      return true
    }
    looks.push(look)
    if (looks.length === 1) lookAgain()
  }

  async function run(handler: PageCallHandler, data: unknown, answer: (result: Result) => void) {
    try {
      await handler(
        value => answer({ code: 0, msg: 'ok', data: value }),
        text => answer({ code: -1, msg: text }),
        data,
      )
    } catch (error) {
      console.error('CallPage.Error', error)
      answer({ code: -1, msg: `CallPageExecuteError: ${faultText(error)}` })
    }
  }
}
