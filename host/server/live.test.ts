import { cpSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { config } from '../config'
import { findFreePort } from '../httpapi/address'
import { state } from '../httpapi/state'
import { heard, inRoot, logOf, serverInfo } from './fixture'
import { callFunction, getModule, startServer, stopServer } from './registry'

// Tests that run side by side would find the same first port free.
const server = serverInfo(inRoot('server-live'), { setting: { port: await findFreePort() } })
cpSync('test/packages/live', server.localPath, { recursive: true })
afterAll(() => stopServer(server))

const module = await getModule(server)
const ask = (url: string, param = {}) => callFunction(server, 'apiRequest', { id: 'live', result: {}, url, param })
const start = async () => {
  await startServer(server)
  await eventually(async () => expect(await module.ping!()).toBe(true))
}

test('it is started with our HTTP API, hands requests on, and says what was spoken', async () => {
  expect((await module.config!()).data!.httpUrl).toBe(null)
  await expect(ask('status')).rejects.toThrow('ServerNotRunning')
  config.set('httpServerPort', 4321)
  config.set('httpServerToken', 'secret')
  await start()
  expect((await module.config!()).data!.httpUrl).toBe(module.url)
  expect(await ask('status')).toEqual({ code: 0, msg: 'ok', data: { scenes: [] } })
  expect(await ask('nothing')).toEqual({ code: -1, msg: 'ResponseError: no such request' })

  // The same may be said twice.
  const welcome = () => ask('scene/talk', { sceneId: 'live', data: { text: 'Welcome' } })
  await Promise.all([welcome(), welcome()])
  await eventually(() => expect(heard.at(-1)).toMatchObject({ type: 'liveTalk', data: { content: 'Welcome' } }))
  const requests = readFileSync(join(server.localPath, 'requests.jsonl'), 'utf8')
  expect(requests).toBe('["scene/talk",{"sceneId":"live","data":{"text":"Welcome"}}]\n'.repeat(2))
  expect(logOf(server)).toContain('http://127.0.0.1:4321 secret')
})

test('after a stop nothing is left, and it comes back at its old address; a crash is told at once', async () => {
  const { url } = module
  await stopServer(server)
  await expect(fetch(`${url}ping`)).rejects.toThrow()
  // Another program has taken the port of our HTTP API.
  state.obstacle = new Error('listen EADDRINUSE')
  await start()
  expect(logOf(server).split('secret')).toHaveLength(2)
  expect(module.url).toBe(url)
  await expect(ask('scene/talk', { data: { text: 'crash' } })).rejects.toThrow()
  await eventually(() => expect(heard.at(-1)).toMatchObject({ type: 'error' }))
})
