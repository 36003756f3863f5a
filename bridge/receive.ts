/** Takes the host's messages and hands them to what the page has registered. */
import { faultText } from '../contract/fault'
import type { HostLink } from '../contract/link'
import type { MainProcessMessage, MessageData } from '../contract/message'
import type { Result } from '../contract/record'
import type { PageEnv } from './env'
import type { Listener, PageApi, PageCallHandler } from './page'

/**
 * Names come from the host, so one that the table merely inherits, such as `toString`, counts as
 * not registered, and so does each name while there is no table.
 */
const own = <T>(table: Record<string, T> | undefined, name: string): T | undefined =>
  table && Object.hasOwn(table, name) ? table[name] : undefined

/** A failure is the listener's own: the page hears of it as of any other that nobody caught. */
function tell(listener: Listener | undefined, data: unknown) {
  // Without the catch, one throwing listener of a broadcast would keep the listeners after it from
  // hearing anything.
  try {
    listener?.(data)
  } catch (error) {
    reportError(error)
  }
}

export function createReceiver(page: PageApi, env: PageEnv, link: Pick<HostLink, 'send'>) {
  return (message: MainProcessMessage) => {
    switch (message.type) {
      case 'APP_READY':
        return env.adopt(message.data.AppEnv)
      case 'CALL_PAGE':
        // The reply's channel carries the id of the message, so calls that overlap keep their
        // answers apart.
        return void call(message.data, result => link.send(`event:callPage:${message.id}`, result), message)
      case 'CHANNEL':
        return tell(own(page.channel, message.data.channel), message.data.data)
      case 'BROADCAST':
        for (const listener of own(page.broadcastListeners, message.data.type) ?? []) tell(listener, message.data.data)
        return
      default:
        console.warn('UnknownMainProcessMessage', JSON.stringify(message))
    }
  }

  /** Every registration wakes all that wait, so that they go on in the order of their calls. */
  async function registered(type: string) {
    // The wake may come from the registration of another type, so the table is looked at again
    // each time.
    while (!own(page.callPage, type)) await page.nextRegistration()
  }

  async function call(
    { type, data, option }: MessageData['CALL_PAGE'],
    answer: (result: Result) => void,
    message: unknown,
  ) {
    // A page without any table is answered at once; the timeout below is only for a table that
    // lacks this type.
    if (!page.callPage) {
      console.warn('CALL_PAGE.Failed', JSON.stringify(message))
      return answer({ code: -1, msg: 'error' })
    }
    // Without an option of its own a call waits up to ten seconds; with 0 or less it is answered
    // at once.
    const { waitReadyTimeout } = { waitReadyTimeout: 10_000, ...option }
    const waits = waitReadyTimeout > 0
    if (waits && !own(page.callPage, type))
      await Promise.race([registered(type), new Promise(resolve => setTimeout(resolve, waitReadyTimeout))])
    // The race does not tell which side won, so the table decides: a handler that is there now
    // runs, whatever ended the wait.
    const handler = own(page.callPage, type)
    if (handler) return run(handler, data, answer)
    console.warn(waits ? 'CALL_PAGE.Timeout' : 'CALL_PAGE.NotFound', type, { type, data, option })
    answer({ code: -1, msg: waits ? 'timeout' : 'event not found' })
  }

  // The handler answers through its two callbacks, and what it returns is awaited only to catch a
  // failure. One that calls neither callback and does not fail sends no answer.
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
