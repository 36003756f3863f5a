import './fixture'
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer, request } from 'node:http'
import { connect, createServer as createRelay, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { afterEach, expect, test, vi } from 'vitest'
import { ask } from '../channels'
import { config } from '../config'
import { db } from '../db'
import { appEnv } from '../env'
import { log } from '../log'
import { chooseLanAddress, isPrivateIpv4 } from './address'
import { httpApi } from './listener'

/** The addresses of the machine. */
const network: { address: string }[] = []
vi.mock('../../service/misc', () => ({ getNetworkInterfaces: () => network }))

afterEach(() => httpApi.stop())

const cliAuth = () => join(appEnv.userData, 'cli-auth.json')
const address = (path: string) => `http://127.0.0.1:${httpApi.status().port}${path}`
const bearer = () => ({ Authorization: `Bearer ${config.get('httpServerToken')}` })
/** A connection of its own each time: one kept from before a restart may be closing. */
const send = (path: string, { headers, ...option }: RequestInit & { headers?: Record<string, string> } = {}) =>
  fetch(address(path), { ...option, headers: { ...headers, Connection: 'close' } })

test('the first start chooses port and token, and only the user can read where they are written', async () => {
  writeFileSync(cliAuth(), '{}', { mode: 0o644 })
  await httpApi.start()
  const { httpServerPort: port, httpServerToken: token, httpServerLanEnabled } = config.all()
  expect(httpServerLanEnabled).toBe(false)
  expect(token).toMatch(/^[0-9a-f]{64}$/)
  expect(readFileSync(cliAuth(), 'utf8')).toBe(`{"port":${port},"token":"${token}"}`)
  expect(statSync(cliAuth()).mode & 0o777).toBe(0o600)
  expect(httpApi.status()).toEqual({
    running: true,
    port,
    localAddr: '127.0.0.1',
    lanEnabled: false,
    lanAddr: '',
    bindAddr: '127.0.0.1',
  })

  await httpApi.stop()
  expect(httpApi.status()).toMatchObject({ running: false, port: 0 })
  expect(await ask('httpserver:setConfig', { token: null })).toEqual({ code: 0 })
  expect(httpApi.status().port).toBe(port)
  expect(config.get('httpServerToken')).not.toBe(token)
  expect(readFileSync(cliAuth(), 'utf8')).toContain(config.get('httpServerToken'))
  const logged = readFileSync(log.appPath('log'), 'utf8')
  expect(logged).toContain('httpserver.start')
  expect(logged).not.toContain(token)
  expect(logged).not.toContain(config.get('httpServerToken'))
})

test('a port and a token that nobody can use are replaced', async () => {
  await ask('config:set', 'httpServerPort', 'eighty')
  await ask('config:set', 'httpServerToken', { a: 1 })
  await httpApi.start()
  expect(config.all()).toMatchObject({ httpServerPort: httpApi.status().port, httpServerToken: expect.any(String) })
})

test('every request is answered as it deserves, without a stack trace', async () => {
  await httpApi.start()
  const token = config.get('httpServerToken')
  const json = { 'Content-Type': 'application/json' }
  const unauthorized = { code: -1, msg: 'Unauthorized' }
  const notFound = { code: -1, msg: 'Not found' }
  const list = { code: 0, data: [] }
  const cases: [string, string, Record<string, string>, string | undefined, number, unknown][] = [
    ['POST', '/api/server/list', {}, undefined, 401, unauthorized],
    ['POST', '/nowhere', {}, undefined, 401, unauthorized],
    ['POST', '/api/server/list', { Authorization: `Bearer ${token.slice(0, -1)}` }, undefined, 401, unauthorized],
    ['POST', '/api/server/list', { Authorization: `bearer ${token}` }, undefined, 401, unauthorized],
    ['POST', '/api/server/list', { Authorization: 'Bearer x', 'api-token': token }, undefined, 401, unauthorized],
    ['POST', '/api/server/list', { Authorization: `Bearer ${token}` }, undefined, 200, list],
    ['POST', '/API/Server/List/', { Authorization: 'Basic eA==', 'api-token': token }, undefined, 200, list],
    ['POST', '/api/server/list', { 'api-token': token, 'x-api-token': 'x' }, undefined, 200, list],
    ['POST', '/api/server/list', { 'api-token': '', 'x-api-token': token }, undefined, 200, list],
    ['GET', '/api/server/list', bearer(), undefined, 404, notFound],
    ['POST', '/api/server/../../etc/passwd', bearer(), undefined, 404, notFound],
    ['POST', '/%', bearer(), undefined, 404, notFound],
    ['POST', '/api/tools/submit', bearer(), '{"biz":"A"}', 400, { code: -1, msg: expect.stringMatching(/biz.*JSON/) }],
    ['POST', '/api/tools/submit', bearer(), undefined, 400, { code: -1, msg: 'Missing biz' }],
    ['POST', '/api/server/list', json, '{"a":', 400, { code: -1, msg: expect.any(String) }],
    ['POST', '/api/server/list', json, '5', 400, { code: -1, msg: expect.any(String) }],
    ['POST', '/api/server/list', json, JSON.stringify('x'.repeat(150_000)), 413, { code: -1, msg: expect.any(String) }],
  ]
  for (const [method, path, headers, sent, status, answer] of cases) {
    const response = await send(path, { method, headers, body: sent })
    const body = await response.text()
    expect([path, headers, response.status, JSON.parse(body)]).toEqual([path, headers, status, answer])
    expect(response.headers.get('content-type')).toBe('application/json; charset=utf-8')
    expect(body).not.toMatch(/node_modules|\.ts:/)
  }
  const preflight = await send('/anywhere', { method: 'OPTIONS' })
  expect([preflight.status, await preflight.text()]).toEqual([200, ''])
  expect(preflight.headers.get('access-control-allow-headers')).toBe('Content-Type, Authorization')
})

test('the documentation needs no token, speaks the language of its reader, and tells the address that he has used', async () => {
  await httpApi.start()
  const zh = { 'Accept-Language': 'zh-CN,en' }
  const en = { 'Accept-Language': 'en-GB,en;q=0.9' }
  const cases: [string, Record<string, string>, string][] = [
    ['/doc', {}, 'HTTP 接口文档'],
    ['/doc', zh, 'HTTP 接口文档'],
    ['/doc', en, 'API Documentation'],
    ['/doc?lang=zh', en, 'HTTP 接口文档'],
    ['/doc?lang=en-US', zh, 'HTTP 接口文档'],
    ['/doc?lang=en', zh, 'API Documentation'],
  ]
  for (const [path, headers, title] of cases) {
    const page = await (await send(path, { headers })).text()
    expect([path, headers, page]).toEqual([path, headers, expect.stringContaining(`<title>Velmora ${title}</title>`)])
  }
  const asked = request(address('/doc'), { headers: { Host: '<b>:80', Connection: 'close' } }).end()
  const [response] = await once(asked, 'response')
  const page = await text(response)
  expect(page).toContain('http://&#60;b&#62;:80<')
  expect(page).toContain('<code>velmora-server-tts|1.0.0</code>')
})

test('a stop answers who waits at once, and drops a connection that stays silent', async () => {
  await httpApi.start()
  const id = db.insert(`INSERT INTO data_task (biz, status) VALUES ('SoundGenerate', 'queue')`)
  const headers = { ...bearer(), 'Content-Type': 'application/json', Expect: '100-continue' }
  const waiting = request(address('/api/server/query'), { method: 'POST', headers })
  waiting.flushHeaders()
  const silent = request(address('/api/server/list'), { method: 'POST', headers }).on('error', () => {})
  silent.flushHeaders()
  await Promise.all([once(waiting, 'continue'), once(silent, 'continue')])
  waiting.end(JSON.stringify({ taskId: id }))

  const start = Date.now()
  const stopped = httpApi.stop()
  const [response] = await once(waiting, 'response')
  expect(JSON.parse(await text(response))).toEqual({ code: 0, data: { status: 'pending' } })
  expect(Date.now() - start).toBeLessThan(2000)
  await stopped
  expect(httpApi.status().running).toBe(false)
})

test('overlapping starts and stops end in the state that was asked for last', async () => {
  await Promise.all([httpApi.start(), httpApi.stop(), httpApi.start(), httpApi.start()])
  expect(httpApi.status().running).toBe(true)
  expect((await send('/', { headers: bearer() })).status).toBe(404)
  await Promise.all([httpApi.start(), httpApi.stop()])
  expect(httpApi.status().running).toBe(false)
})

test('the command-line tool tells the token to the application alone, and to nobody between them', async () => {
  await httpApi.start()
  const env = { ...process.env, LC_ALL: 'C', VELMORA_DATA_ROOT: appEnv.userData }
  const list = () => promisify(execFile)(process.execPath, ['resources/bin/velmora.mjs', 'serverList'], { env })
  expect((await list()).stdout).toBe('No models are installed.\n')

  let heard = ''
  const relay = createRelay(caller => {
    caller
      .on('data', sent => (heard += sent))
      .pipe(connect(httpApi.status().port, '127.0.0.1'))
      .pipe(caller)
  }).listen(0, '127.0.0.1')
  await once(relay, 'listening')
  const { port } = relay.address() as AddressInfo
  writeFileSync(cliAuth(), JSON.stringify({ port, token: config.get('httpServerToken') }))
  await expect(list()).rejects.toMatchObject({ stderr: expect.stringContaining(`Another program uses port ${port}`) })
  expect(heard).toContain('GET /proof')
  expect(heard).not.toContain(config.get('httpServerToken'))
  relay.close()
})

test('the local network reaches the API at the address of the moment; who waits on this machine goes on waiting', async () => {
  config.set('httpServerLanEnabled', true)
  await httpApi.start()
  expect(httpApi.status().lanAddr).toBe('127.0.0.1')
  const id = db.insert(`INSERT INTO data_task (biz, status) VALUES ('SoundGenerate', 'queue')`)
  const headers = { ...bearer(), 'Content-Type': 'application/json' }
  const waiting = send('/api/server/query', { method: 'POST', headers, body: JSON.stringify({ taskId: id }) })
  for (const address of ['127.0.0.2', '127.0.0.3']) {
    network.splice(0, 1, { address })
    await expect.poll(() => httpApi.status().lanAddr).toBe(address)
    expect((await fetch(`http://${address}:${httpApi.status().port}/doc`)).status).toBe(200)
  }
  expect(await ask('httpserver:setConfig', { lanEnabled: false })).toEqual({ code: 0 })
  expect(httpApi.status()).toMatchObject({ running: true, lanEnabled: false, lanAddr: '' })
  db.update(`UPDATE data_task SET status = 'fail' WHERE id = ?`, [id])
  expect((await (await waiting).json()).data.status).toBe('error')
})

test('a port that another program holds fails the start with its reason, until it is free; settings stay', async () => {
  const other = createServer().listen(config.get('httpServerPort'), '127.0.0.1')
  await once(other, 'listening')
  expect(await ask('httpserver:setConfig', { token: 'kept' })).toEqual({
    code: -1,
    msg: expect.stringMatching(/^Error: .*EADDRINUSE/),
  })
  const reason = expect.stringContaining(`${config.get('httpServerPort')}`)
  expect(httpApi.status()).toMatchObject({ running: false, reason })
  expect((await ask('httpserver:getConfig')).token).toBe('kept')
  other.close()
  await expect.poll(httpApi.status).toMatchObject({ running: true, reason: undefined })
})

test('the local network is reached by a private address before any other', () => {
  expect(chooseLanAddress(['169.254.10.2', '192.168.1.5'])).toBe('192.168.1.5')
  expect(chooseLanAddress(['203.0.113.7'])).toBe('203.0.113.7')
  expect(chooseLanAddress([])).toBe('127.0.0.1')
  const edges = ['172.15.0.1', '172.16.0.1', '172.31.255.255', '172.32.0.1']
  expect(edges.filter(isPrivateIpv4)).toEqual(['172.16.0.1', '172.31.255.255'])
})

test.each([
  [{ httpServerHost: '0.0.0.0' }, true],
  [{ httpServerPublicEnabled: true }, true],
  [{ httpServerPublicEnabled: 'true' }, false],
])('network access that an older version stored as %o counts as %s', async (older, lanEnabled) => {
  const stored = config.all()
  for (const key of ['httpServerLanEnabled', 'httpServerHost', 'httpServerPublicEnabled'] as const) delete stored[key]
  Object.assign(stored, older)
  expect((await ask('httpserver:getConfig')).lanEnabled).toBe(lanEnabled)
  expect(config.get('httpServerLanEnabled')).toBe(lanEnabled)
})
