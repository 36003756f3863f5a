import './httpapi/fixture'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { AppConfig } from '../contract/config'
import { serve } from '../test/serve'
import { ask } from './channels'
import { secrets } from './secret'
import { storage } from './storage'
import './account'
import { CloudApiClient, UserService } from './user'

afterEach(() => {
  AppConfig.apiBaseUrl = ''
  UserService.logout()
})

/** Answers the server's address, and what its requests were. */
async function listen(respond: (response: ServerResponse, request: IncomingMessage) => void) {
  const requests: { url?: string; token?: unknown; body: string }[] = []
  const { url: address, stop } = await serve(async (request, response) => {
    const body = (await request.setEncoding('utf8').toArray()).join('')
    requests.push({ url: request.url, token: request.headers['api-token'], body })
    respond(response, request)
  })
  onTestFinished(stop)
  return { address, requests }
}

const signIn = () => UserService.save({ apiToken: 'secret', user: { id: 1, name: 'A', avatar: '', deviceCode: '' } })

test('without a cloud address a request fails at once, and nobody is signed in', async () => {
  await expect(CloudApiClient.post('server/all', {}, { retry: 3 })).rejects.toThrow('ResponseError')
  expect(await ask('user:apiPost', 'server/all', {}, { throwException: false })).toEqual({
    code: 10000,
    msg: 'ResponseError',
  })
  expect(await ask('user:get')).toMatchObject({ apiToken: '', user: { id: null } })
})

test.each([
  [500, '{"code":0}', 'RequestError(code:500,text:Internal Server Error)'],
  [200, 'no JSON', 'ResponseError'],
  [200, '{"msg":"no code"}', 'ResponseError'],
])('status %i with %s is tried again, then fails', async (status, body, failure) => {
  const { address, requests } = await listen(response => response.writeHead(status).end(body))
  AppConfig.apiBaseUrl = address
  const option = { retry: 2, retryInterval: 0 }
  await expect(CloudApiClient.post('server/all', { a: 1 }, option)).rejects.toThrow(failure)
  expect(requests).toEqual(Array(3).fill({ url: '/server/all', body: '{"a":1}' }))
})

test('the token goes to the cloud alone, not to another host that is named or redirected to', async () => {
  const other = await listen(response => response.end('{"code":0,"msg":"ok"}'))
  const cloud = await listen((response, { url }) =>
    url === '/moved' ? response.writeHead(307, { location: other.address }).end() : response.end('{"code":0}'),
  )
  AppConfig.apiBaseUrl = `${cloud.address}/api`
  signIn()
  expect(await CloudApiClient.post('task', {})).toEqual({ code: 0 })
  expect(await CloudApiClient.post(other.address, {})).toEqual({ code: 0, msg: 'ok' })
  await expect(CloudApiClient.post(`${cloud.address}/moved`, {})).rejects.toThrow('RequestError(code:307')
  expect(cloud.requests.map(({ url, token }) => [url, token])).toEqual([
    ['/api/task', 'secret'],
    ['/moved', 'secret'],
  ])
  expect(other.requests.map(({ token }) => token)).toEqual([undefined])
})

test('a refused token signs the account out, any other refusal does not', async () => {
  const { address } = await listen((response, { url }) => response.end(`{"code":${url?.slice(1)},"msg":"refused"}`))
  AppConfig.apiBaseUrl = address
  signIn()
  await expect(CloudApiClient.post('7', {})).rejects.toThrow('refused')
  expect(UserService.getApiToken()).toBe('secret')
  expect(await CloudApiClient.post('1001', {}, { throwException: false })).toEqual({ code: 1001, msg: 'refused' })
  expect(UserService.get().user.id).toBeNull()
})

test('who was signed in still is at the next start; the token moves from the document of earlier versions to the secrets', async () => {
  AppConfig.apiBaseUrl = 'http://127.0.0.1:1'
  const record = { apiToken: 'kept', user: { id: 2, name: 'B', avatar: '', deviceCode: '' } }
  const sources = [() => storage.write('user', record), () => secrets.set('account', 'record', JSON.stringify(record))]
  for (const write of sources) {
    await write()
    await UserService.init()
    expect(UserService.get()).toMatchObject(record)
    expect(storage.read('user')).toEqual({})
    await UserService.logout()
    expect(await secrets.all('account')).toEqual({})
  }
})
