/*
 * Runs the workflow server with a real launcher from a test package, from the call down to the
 * task file and back to the result. The tests share one server, one queue folder and one counter
 * of ids, and they build on each other: the first needs the launcher not yet started, and later
 * ones go on with the process that an earlier one left running.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { mainTranslate } from '../lang'
import { findFreePort } from '../httpapi/address'
import { heard, inRoot, logOf, serverInfo } from './fixture'
import { callFunction, getModule, startServer, stopServer } from './registry'

// Tests that run side by side would find the same first port free.
const server = serverInfo(inRoot('nodes'), { setting: { port: await findFreePort() } })
// The tests write into this folder, so they work on a copy and leave the package as it is.
cpSync('test/packages/nodes', server.localPath, { recursive: true })
/**
 * A file that surely exists: calls hand it over as input, and the launcher names it as what it has
 * made.
 */
const made = join(server.localPath, 'config.json')
const queue = join(server.localPath, 'velmora-queue')
const module = await getModule(server)
afterAll(() => stopServer(server))

let ids = 0
const call = (name: string, data: object = {}) =>
  callFunction(server, name, { id: `Test_${++ids}`, param: {}, ...data }).then(({ data }) => data.data, String)
/**
 * The start may be over before the server answers, so this waits until a ping gets through.
 */
const start = async () => {
  await startServer(server)
  await eventually(async () => expect(await module.ping!()).toBe(true))
}
const exited = mainTranslate('error.comfyuiServiceExited')

test('without its launcher a call fails at once and leaves no task behind', async () => {
  expect(await module.ping!()).toBe(false)
  expect(await call('textToImage', { prompt: 'a cat' })).toBe(exited)
  // The call fails before its file is written, so the folder may not even exist yet.
  expect(existsSync(queue) ? readdirSync(queue) : []).toEqual([])
})

test('calls become tasks of its workflows, and their results come back', async () => {
  mkdirSync(queue, { recursive: true })
  // A task left by an earlier run. Its prompt makes the launcher exit, so the calls below succeed
  // only if the start clears the queue first.
  writeFileSync(join(queue, '1_Old_1.queue.json'), '{"id":"Old_1","modelConfig":{"param":{"prompt":"crash"}}}')
  await start()
  await eventually(() =>
    expect(heard.find(({ type }) => type === 'action')?.data).toEqual({ type: 'LoginRequired', msg: 'Sign in first' }),
  )

  // Answers the task as the launcher read it, taken from the first record of the last event, so
  // tests can check what was written to the queue.
  const task = async (name: string, data: object) => {
    const { url, records, files } = await call(name, data)
    const { result } = heard.at(-1)!.data
    expect(name === 'asr' ? records : url).toBeTruthy()
    return { ...result.records[0], ...(files && { files }) }
  }
  const workflow = { comfyuiName: 'draw' }
  // A `null` in the form counts as not given, so the call's own prompt fills it; `seed` passes
  // through.
  expect(await task('textToImage', { prompt: 'a cat', param: { prompt: null, seed: 3 } })).toEqual({
    type: 'comfyuiWorkflow',
    comfyuiName: 'textToImageSd15Demo',
    param: { prompt: 'a cat', seed: 3 },
  })
  // Here the form does give a prompt, and its `b` wins over the call's `a`.
  expect(await task('imageToImage', { image: made, prompt: 'a', param: { ...workflow, prompt: 'b' } })).toMatchObject({
    comfyuiName: 'draw',
    images: [made],
    param: { prompt: 'b' },
  })
  // Names that end in `Path` go the other way: the call's file replaces `/b.wav`.
  expect(await task('asr', { audio: made, param: { ...workflow, audioPath: '/b.wav' } })).toMatchObject({
    param: { audioPath: made },
  })
  expect(await task('general', { param: workflow })).toMatchObject({ param: workflow, files: [made] })
  expect(readdirSync(queue)).toEqual([])
})

test('what stops a task is told: no workflow, the workflow itself, a cancel, a crash', async () => {
  expect(await call('asr')).toBe(mainTranslate('error.comfyuiNoAsrWorkflow'))
  expect(await call('textToImage', { param: { msg: 'No such node' } })).toBe('No such node')

  for (const prompt of ['wait', 'refuse']) {
    const waiting = call('textToImage', { prompt })
    // The log is awaited first, as the queue is also empty before the task is written. Empty after
    // that means that the launcher has taken it.
    await eventually(() => expect(logOf(server)).toContain(`Test_${ids}.queue.json`))
    await eventually(() => expect(readdirSync(queue)).toEqual([]))
    // During a task the ping answers true without asking the server.
    expect(await module.ping!()).toBe(true)
    const obeys = await Promise.resolve(module.cancel!()).then(
      () => true,
      () => false,
    )
    // The caller gets the same message whether the launcher obeys the cancel or rejects it; only
    // `cancel` itself tells the two apart.
    expect([await waiting, obeys]).toEqual([mainTranslate('error.comfyuiTaskNoResult'), prompt === 'wait'])
  }

  expect(await call('textToImage', { prompt: 'crash' })).toBe(exited)
  expect(heard.at(-1)).toMatchObject({ type: 'error' })
  // The crash has ended the process, so the next call needs a new start.
  await start()
  expect(await call('textToImage', { prompt: 'a dog' })).toEqual({ url: made })
})

test('a second start changes nothing; after a stop nothing is left, and it can start again', async () => {
  const { url } = module
  await startServer(server)
  expect([module.url, await module.ping!()]).toEqual([url, true])
  await stopServer(server)
  await expect(fetch(url!)).rejects.toThrow()
  await start()
  expect(await call('textToImage', { prompt: 'a dog' })).toEqual({ url: made })
})

test('it lists its workflows with the forms that pages know, and takes back what the user has changed', async () => {
  const changed = join(server.localPath, 'workflows', 'draw', 'workflow.user.json')
  writeFileSync(changed, '{}')
  const { workflows, functions, httpUrl } = (await module.config!()).data!
  expect(httpUrl).toBe(module.url)
  expect(workflows!.map(({ key, hasUserConfig }) => [key, hasUserConfig])).toEqual([
    ['draw', true],
    ['free', false],
    ['speak', false],
  ])
  expect(functions.textToImage.param!.map(({ name, type, opt }) => [name, type, opt])).toEqual([
    ['negative_prompt', 'textarea', []],
    ['seed', 'inputNumber', ['seed']],
    ['style', 'select', undefined],
    ['image', 'input', []],
  ])
  const restore = async (comfyuiName?: string) => module.restoreWorkflow({ comfyuiName })
  // This path would lead to the very folder of `draw`, yet it must not count as a workflow's name.
  expect(await restore('../workflows/draw')).toMatchObject({ data: { restored: false } })
  expect(existsSync(changed)).toBe(true)
  expect(await restore('draw')).toMatchObject({ data: { restored: true } })
  expect(existsSync(changed)).toBe(false)
  expect(await restore()).toMatchObject({ code: -1, msg: 'comfyuiName required' })
})
