import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startOf } from '../../service/group'
import { eventually } from '../../test/eventually'
import { ask } from '../channels'
import { ServerApi } from './api'
import './channels'
import { log } from '../log'
import { heard, logOf, packageInRepo, packageOf } from './fixture'
import { stopAll } from './registry'

const types = (channel: string) => heard.filter(event => event.channel === channel).map(({ type }) => type)

test('a package with a module of its own runs a program that stays', async () => {
  const server = packageInRepo('test/packages/resident')
  const say = (text: string) =>
    ask('server:callFunction', server, 'soundTts', { id: 'SoundTts_1', text, param: {}, result: {} })

  expect(await ask('server:ping', server)).toBe(false)
  await ask('server:start', server)
  expect(await ask('server:ping', server)).toBe(true)
  await eventually(() => expect(logOf(server)).toBe('ready\n'))
  expect(await say('hello')).toMatchObject({ code: 0, data: { data: { url: 'hello' } } })
  expect(ServerApi.GradioHandleFile('/a.wav')).toMatchObject({ meta: { path: '/a.wav' } })

  // The program reports through whoever asked last.
  await ask('server:ping', { ...server, eventChannelName: 'latest' })
  await say('crash')
  await eventually(() => expect(types('resident')).toEqual(['starting', 'error']))
  expect(await say('hello')).toEqual({ code: -1, msg: 'ServerNotRunning' })

  await ask('server:start', server)
  await stopAll()
  await eventually(() => expect(types('resident')).toEqual(['starting', 'error', 'starting', 'success']))
})

test.each([
  ['server-live', {}],
  ['comfyui', { type: 'comfyui' }],
  ['script', {}],
])('%s begins with the settings that the user would see, but on a free port', async (name, more) => {
  const server = packageOf(name, '', more)
  const write = (file: string, text: string) => writeFileSync(join(server.localPath, file), text, { mode: 0o755 })
  write('launcher', '#!/bin/sh\ncat "$VELMORA_SERVER_PLACEHOLDER_CONFIG"')
  const tell = 'function () { this.sendLog(JSON.stringify(this.ServerInfo)); this.send("success") }'
  if (name === 'script') write('server.js', `exports.start = ${tell}`)
  const settings = ['port', 'volume'].map(name => ({ name, defaultValue: 90 }))
  await ask('server:start', { ...server, setting: { volume: null }, config: { settings } })
  await eventually(() => expect(logOf(server)).toContain('"setting":{"volume":90}'))
})

test.each([
  ['stays', 'exit 1', { type: 'comfyui' }],
  ['works once', 'kill -9 $$', { ziruVizuva: { entry: './launcher' } }],
])('of a program that %s and ends by "%s" no helper goes on', async (name, end, more) => {
  const server = packageOf(name, '', more)
  const helpers = `#!/bin/sh\nsleep 600 &\necho $!\nsetsid sleep 600 &\necho $!\n${end}`
  writeFileSync(join(server.localPath, 'launcher'), helpers, { mode: 0o755 })
  await ask('server:start', server)
  const data = { id: 'General_1', result: {}, param: {} }
  expect(await ask('server:callFunction', server, 'general', data)).toMatchObject({ code: -1 })
  const pids = () => logOf(server).match(/^\d+$/gm)!.map(Number)
  await eventually(() => expect(pids()).toHaveLength(2))
  await eventually(() => expect(pids().map(startOf)).toEqual(['', '']))
  await ask('server:stop', server)
})

test('a folder is judged without running its code, and says what is wrong with it', async () => {
  const broken = packageOf('broken', '')
  const path = join(broken.localPath, 'config.json')
  const outcome = async () => [
    await ask('server:isSupport', broken),
    await ask('server:config', broken).then(({ data }) => data, String),
  ]
  expect(await outcome()).toEqual([true, { httpUrl: null, content: '', functions: {}, general: [] }])

  // A package that has changed is read anew.
  writeFileSync(path, '{')
  expect(await outcome()).toEqual([false, `ConfigParseError : ${path}`])
  writeFileSync(path, '{ "entry": "other" }')
  expect(await outcome()).toEqual([false, 'ServerEntryNotFound : other'])
  const nowhere = { ...broken, localPath: join(broken.localPath, 'none') }
  expect(await ask('server:isSupport', nowhere)).toBe(false)
  await expect(ask('server:start', nowhere)).rejects.toThrow(`ServerFileNotFound : ${nowhere.localPath}/server.js`)

  const script = join(broken.localPath, 'server.js')
  writeFileSync(script, `require('fs').writeFileSync(__dirname + '/ran', ''); module.exports = { ping: () => true }`)
  expect(await ask('server:isSupport', broken)).toBe(true)
  expect(existsSync(join(broken.localPath, 'ran'))).toBe(false)
  expect(await ask('server:ping', broken)).toBe(true)
  await expect(ask('server:callFunction', broken, 'asr', { id: '1', result: {}, param: {} })).rejects.toThrow(
    'MethodNotFound : asr',
  )
})

test('a page that has loaded anew gets what was in progress for it, unless that was cancelled', async () => {
  const server = packageOf('slow', '')
  writeFileSync(
    join(server.localPath, 'server.js'),
    `let count = 0, end; module.exports = { cancel: () => end(), ping: () => false,
      asr: () => new Promise(resolve => { const number = ++count; end = () => resolve(number) }) }`,
  )
  const call = (result: object) => ask('server:callFunction', server, 'asr', { id: 'SoundAsr_1', result, param: {} })
  const calls = [call({}), call({ percent: 0.5 })]
  await ask('server:cancel', server)
  calls.push(call({}))
  await ask('server:cancel', server)
  expect(await Promise.all(calls)).toEqual([1, 1, 2])
})

test('a page that has loaded anew gets what was done meanwhile, once; the page that has it can have it done again', async () => {
  const server = packageOf('quick', '')
  writeFileSync(
    join(server.localPath, 'server.js'),
    `let count = 0; module.exports = { ping: () => false,
      general: async () => ({ code: 0, data: { type: 'success', data: { text: ++count } } }) }`,
  )
  const data = { id: 'GeneralModel_1', result: {}, param: {} }
  const texts: number[] = []
  for (const eventChannelName of ['old', 'old', 'new', 'new', 'new'])
    texts.push((await ask('server:callFunction', { ...server, eventChannelName }, 'general', data)).data.data.text)
  expect(texts).toEqual([1, 2, 2, 3, 4])
})

test('a file that the user has deleted is told before the model begins', async () => {
  const server = packageOf('eager', `writeFileSync('ran', '')`)
  const data = { id: 'ImageToVideo_1', result: {}, param: {}, images: [server.localPath, '/gone.png'] }
  expect((await ask('server:callFunction', server, 'imageToVideo', data)).msg).toBe('FileNotFound: /gone.png')
  expect(existsSync(join(server.localPath, 'ran'))).toBe(false)
})

test('a changed module is loaded anew as soon as it does nothing', async () => {
  const server = packageOf('changing', '')
  const write = (text: string) =>
    writeFileSync(
      join(server.localPath, 'server.js'),
      `let on; module.exports = { start: () => void (on = true),
      stop: () => void (on = false), ping: () => on, config: () => '${text}' }`,
    )
  write('old')
  await ask('server:start', server)
  expect(await ask('server:listStarted')).toEqual([server])
  write('new')
  expect(await ask('server:config', server)).toBe('old')
  await ask('server:stop', server)
  expect(await ask('server:config', server)).toBe('new')
  expect(await ask('server:listStarted')).toEqual([])
})

test('a module that never gets ready keeps nobody from hearing what runs', async () => {
  const server = packageOf('hung', '')
  writeFileSync(join(server.localPath, 'server.js'), 'module.exports = { init: () => new Promise(() => {}) }')
  void ask('server:config', server)
  expect(await ask('server:listStarted')).toEqual([])
})

test('no secret of a failed call stands in the log', async () => {
  const server = packageOf('secret', 'process.exit(1)')
  const config = { apiConfig: { apiKey: 'hidden1' } }
  const data = { id: 'SoundTts_1', result: {}, param: { 'X-Api-Token': 'hidden2' } }
  expect(await ask('server:callFunction', { ...server, config }, 'soundTts', data)).toMatchObject({ code: -1 })
  const file = readdirSync(log.root()).find(name => name.startsWith('log_'))!
  const written = readFileSync(join(log.root(), file), 'utf8')
  expect(written).toContain('mapi.server.callFunction.error')
  expect(written).not.toContain('hidden')
})
