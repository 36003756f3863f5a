/** The cloud service of the maker and the account there. Signing in is not built yet, so nobody is signed in. */
import { setTimeout as wait } from 'node:timers/promises'
import { AppConfig } from '../contract/config'
import { Fault, faultText } from '../contract/fault'
import type { Result, UserRecord } from '../contract/record'
import type { UserRequests } from '../contract/request'
import { answer, ask } from './channels'
import { broadcast } from './event'
import { log } from './log'
import { shell } from './services'

export interface CloudOption {
  /** False answers a failure instead of throwing it. */
  throwException?: boolean
  /** How many more attempts a request gets that found no proper answer. */
  retry?: number
  /** Seconds between attempts. */
  retryInterval?: number
}

const signedOut = (): UserRecord => ({
  apiToken: '',
  user: { id: null, name: '', avatar: '', deviceCode: '' },
  data: {},
  basic: {},
})

let account = signedOut()

function change(next: UserRecord) {
  account = next
  broadcast('UserChange')
}

export const UserService = {
  init() {},
  get: () => account,
  getApiToken: () => account.apiToken,
  save: (data: Partial<UserRecord>) => change({ ...account, ...data }),
  refresh: () => change(account),
  logout: () => change(signedOut()),
}

export const CloudApiClient = {
  /** `api` is a path below the cloud's address, or a full address. */
  async post(api: string, data: unknown, option: CloudOption = {}): Promise<Result> {
    const { throwException = true, retry = 0, retryInterval = 5 } = option
    for (let retryTimes = 1; ; retryTimes++) {
      const { answer, failure = '', res } = await send(api, data)
      if (answer) {
        if (answer.code === 0 || !throwException) return answer
        throw new Fault(answer.msg)
      }
      if (retryTimes > retry || !AppConfig.apiBaseUrl) {
        log.error('user.post.error', { api, data, res })
        if (throwException) throw new Fault(failure)
        return { code: 10000, msg: failure }
      }
      log.info('user.post.retry', { api, data, res, retryTimes })
      await wait(retryInterval * 1000)
    }
  },
}

interface Reply {
  answer?: Result
  /** Why there is no proper answer, for the caller. */
  failure?: string
  /** What came instead, for the log. */
  res?: unknown
}

/** One attempt. */
async function send(api: string, data: unknown): Promise<Reply> {
  const base = AppConfig.apiBaseUrl
  try {
    const address = new URL(/^https?:/.test(api) ? api : `${base}/${api}`)
    // The token belongs to the cloud's own host, also when a reply points elsewhere.
    const token = base && address.origin === new URL(base).origin ? UserService.getApiToken() : ''
    const response = await fetch(address, {
      method: 'POST',
      redirect: token ? 'manual' : 'follow',
      headers: {
        'User-Agent': await shell.getUserAgent(),
        'Content-Type': 'application/json',
        ...(token && { 'Api-Token': token }),
      },
      body: JSON.stringify(data ?? {}),
    })
    const text = await response.text()
    const res = { status: response.status, statusText: response.statusText, text }
    if (response.status !== 200) {
      return { failure: `RequestError(code:${response.status},text:${response.statusText})`, res }
    }
    const answer = parse(text)
    if (answer?.code === undefined) return { failure: 'ResponseError', res }
    if (answer.code === 1001 && token && account.user.id) UserService.logout()
    return { answer }
  } catch (thrown) {
    return { failure: 'ResponseError', res: `RequestError(${faultText(thrown)})` }
  }
}

function parse(text: string): Result | null {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

answer<UserRequests>({
  'user:get': UserService.get,
  'user:refresh': UserService.refresh,
  'user:save': (_from, data) => UserService.save(data as Partial<UserRecord>),
  'user:getApiToken': UserService.getApiToken,
  // Nobody is signed in, so there is nothing to add to the address.
  'user:getWebEnterUrl': (_from, address) => address,
  'user:openWebUrl': (_from, address) => {
    // The request comes from pages of the web, too.
    if (!/^https?:/i.test(address)) throw new Fault('AddressInvalid')
    return ask('app:openExternal', address)
  },
  'user:apiPost': (_from, api, data, option) => CloudApiClient.post(api, data, option),
})
