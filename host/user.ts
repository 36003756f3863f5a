/**
 * The cloud service of the maker and the account there. The user signs in on a page of the cloud, which hands over the
 * account's token; who it belongs to, the cloud tells.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { AppConfig } from '../contract/config'
import { jsonOf, recordOf } from '../contract/data'
import { Fault, faultText } from '../contract/fault'
import type { Result, UserRecord } from '../contract/record'
import { send } from '../service/http'
import { broadcast } from './event'
import { log } from './log'
import { secrets } from './secret'
import { shell } from './services'
import { storage } from './storage'

interface CloudOption {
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
  // Where there is a site, there are accounts.
  basic: { userEnable: AppConfig.apiBaseUrl !== '' },
})

let account = signedOut()
/** Kept once it is known who was signed in at the end of the last run. */
let known: Promise<void> = Promise.resolve()

/** It holds a token, and keys that the cloud gives the user. The document is from an earlier version. */
async function readAccount(): Promise<Partial<UserRecord>> {
  const document = recordOf(storage.read('user'))
  if (document.apiToken) return document
  const { record } = await secrets.all('account')
  return record ? JSON.parse(record) : {}
}

/** Answers when the next start will know it, too. */
async function change(next: UserRecord) {
  account = next
  broadcast('UserChange')
  try {
    await secrets.set('account', 'record', next.apiToken && JSON.stringify(next))
  } catch (error) {
    log.error('User.Keep.Error', faultText(error))
    if (next.apiToken) return
  }
  if (storage.read('user').apiToken) storage.write('user', {})
}

async function restore() {
  const stored = await readAccount()
  // The user may have signed in while the store for secrets was waited for.
  if (!stored.apiToken || account.apiToken) return
  await change({ ...account, ...stored })
}

export const UserService = {
  /** Waits for no network: what the cloud says anew comes later. */
  async init() {
    if (!AppConfig.apiBaseUrl) return
    const restored = restore()
    known = restored.catch(() => {})
    await restored
    void UserService.refresh()
  },
  get: () => account,
  getApiToken: () => account.apiToken,
  save: (data: Partial<UserRecord>) => change({ ...account, ...data }),

  async refresh() {
    if (!account.apiToken) return
    const { code, data } = await CloudApiClient.post('app_manager/user', {}, { throwException: false })
    if (code === 1001) return UserService.logout()
    if (code) return
    const { user, data: more, basic } = recordOf(data)
    const next = {
      ...account,
      user: { ...signedOut().user, ...recordOf(user) },
      data: recordOf(more),
      basic: { ...signedOut().basic, ...recordOf(basic) },
    }
    if (JSON.stringify(next) !== JSON.stringify(account)) await change(next)
  },

  /** The token is forgotten, too. */
  logout: () => change(signedOut()),

  /** An address of the cloud's site that shows it signed in; any other stays as it is. */
  webEnterUrl(address: string) {
    if (!account.apiToken || !URL.canParse(address) || !isCloud(address)) return address
    const url = new URL(address)
    url.searchParams.set('api_token', account.apiToken)
    return url.href
  },
}

export const CloudApiClient = {
  /** `api` is a path below the cloud's address, or a full address. */
  async post(api: string, data: unknown, option: CloudOption = {}): Promise<Result> {
    const { throwException = true, retry = 0, retryInterval = 5 } = option
    const address = addressOf(api)
    const fail = (msg: string) => {
      if (throwException) throw new Fault(msg)
      return { code: 10000, msg }
    }
    if (!address) return fail('ResponseError')
    for (let retryTimes = 1; ; retryTimes++) {
      const reply = await attempt(address, data)
      if ('result' in reply) {
        const { result } = reply
        if (result.code === 0 || !throwException) return result
        throw new Fault(result.msg)
      }
      const { failure, res } = reply
      if (retryTimes > retry) {
        log.error('user.post.error', { api, data, res })
        return fail(failure)
      }
      log.info('user.post.retry', { api, data, res, retryTimes })
      await pause(retryInterval * 1000)
    }
  },
}

/** The cloud's answer; or the failure as callers see it, with what came instead for the log. */
type Reply = { result: Result } | { failure: string; res: unknown }

function addressOf(api: string) {
  if (/^https?:/.test(api)) return api
  return AppConfig.apiBaseUrl && `${AppConfig.apiBaseUrl}/${api}`
}

async function attempt(address: string, data: unknown): Promise<Reply> {
  try {
    const token = isCloud(address) ? await known.then(UserService.getApiToken) : ''
    const response = await send(address, {
      method: 'POST',
      // A redirect would carry the token to another host.
      follow: !token,
      headers: {
        'User-Agent': shell.getUserAgent(),
        'Content-Type': 'application/json',
        ...(token && { 'Api-Token': token }),
      },
      body: JSON.stringify(data ?? {}),
    })
    const { status, statusText } = response
    const text = await response.text()
    if (status !== 200) {
      return { failure: `RequestError(code:${status},text:${statusText})`, res: { status, statusText, text } }
    }
    const result: Result | undefined = jsonOf(text)
    if (result?.code === undefined) return { failure: 'ResponseError', res: { status, statusText, text } }
    if (result.code === 1001 && token && account.user.id) void UserService.logout()
    return { result }
  } catch (thrown) {
    return { failure: 'ResponseError', res: `RequestError(${faultText(thrown)})` }
  }
}

const isCloud = (address: string) =>
  AppConfig.apiBaseUrl !== '' && new URL(address).origin === new URL(AppConfig.apiBaseUrl).origin
