/** What the application asks the site of its maker, and what it tells there. Without a site no request leaves it. */
import { AppConfig } from '../contract/config'
import { faultText } from '../contract/fault'
import { send } from './http'
import { platformArch, platformMemory, platformName, platformUUID, platformVersion, userAgent } from './platform'

/** Milliseconds without a new event after which those that are known are sent. */
const pause = 2000

/** How long the site may take to answer, in milliseconds. */
const patience = 30_000

const installation = () => ({ version: AppConfig.version, uuid: platformUUID() })
const platform = () => ({ name: platformName(), version: platformVersion(), arch: platformArch() })

const post = (url: string, body: object, headers: Record<string, string> = {}) =>
  send(url, {
    method: 'POST',
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(patience),
  })

let events: { name: string; data: unknown }[] = []
let timer: ReturnType<typeof setTimeout> | undefined

export const maker = {
  /** The site's answer, whose `data.version` is the newest one. A failure is an answer, too. */
  async checkForUpdate(): Promise<any> {
    try {
      const response = await post(AppConfig.updaterUrl, { ...installation(), platform: platform() })
      return await response.json()
    } catch (error) {
      return { code: -1, msg: `Failed to check update : ${faultText(error)}` }
    }
  },

  /** Counts a use of the application. */
  async tick(name: string, data: unknown) {
    clearTimeout(timer)
    if (!AppConfig.statisticsUrl) return
    events.push({ name, data })
    timer = setTimeout(() => {
      const agent = userAgent()
      const machine = { ...platform(), mem: platformMemory() }
      const body = { data: events, ...installation(), platform: machine, AppManagerUserAgent: agent }
      events = []
      post(AppConfig.statisticsUrl, body, { 'User-Agent': agent }).then(
        response => response.drop(),
        () => {},
      )
    }, pause)
  },
}
