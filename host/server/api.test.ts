/*
 * Runs the functions of ServerApi against a local HTTP server that answers from a script. Each
 * test queues its answers before it asks, and the server takes one per request, so a test has to
 * queue exactly as many as its calls use up; a leftover would answer the next test. What was asked
 * gathers in one list across the tests. The last two tests need no server: they check how results
 * are read from output and what surroundings packages get.
 */
import { readFileSync } from 'node:fs'
import { delimiter } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { eventually } from '../../test/eventually'
import { serve } from '../../test/serve'
import { ServerApi } from './api'
import { askAtOnce, heard, inRoot, logOf, packageInRepo } from './fixture'
import { createOutputReader } from './launcher'
import { getModule } from './registry'

/** Answers each request with the next of these, a status and a body; keeps what was asked. */
const answers: [status: number, body: string][] = []
const asked: string[] = []
const server = await serve(async (request, response) => {
  let body = ''
  for await (const chunk of request) body += chunk
  // Without a body the entry ends in a space, as in `GET /?a=1&b=x& `.
  asked.push(`${request.method} ${request.url} ${body}`)
  const [status, text] = answers.shift()!
  response.writeHead(status).end(text)
})
afterAll(server.stop)
const url = `${server.url}/`

const base64 = (value: unknown) => ServerApi.base64Encode(typeof value === 'string' ? value : JSON.stringify(value))
const marker = (id: string, result: object) => `VelmoraRunResult[${id}][${base64(result)}]`

test('a request answers what the server says and repeats what failed', async () => {
  const { request, requestPostSuccess, requestUrlFileToLocal } = ServerApi
  // The second and third answers belong to one call: `retry: 1` means one attempt and one
  // repetition. The 500 still counts as an answer, as its body is JSON.
  answers.push([500, '{"code":3,"msg":"full"}'], [502, '<html>'], [502, '<html>'], [200, '{"code":3,"msg":"full"}'])
  expect(await request(url, { a: 1, b: 'x' })).toEqual({ code: 3, msg: 'full' })
  const again = { retry: 1, retryInterval: 0, method: 'POST' }
  expect(await request(url, { a: 1 }, again)).toEqual({ code: -1, msg: 'ResponseError: <html>' })
  await expect(requestPostSuccess(url, {})).rejects.toThrow('full')
  expect(asked.splice(0)).toEqual(['GET /?a=1&b=x& ', 'POST / {"a":1}', 'POST / {"a":1}', 'POST / {}'])

  answers.push([404, 'not found'], [200, 'sound'])
  await expect(requestUrlFileToLocal(url, inRoot('file'))).rejects.toThrow('Status: 404')
  await requestUrlFileToLocal(url, inRoot('file'))
  expect(readFileSync(inRoot('file'), 'utf8')).toBe('sound')
})

test('a streamed answer is read until its end mark', async () => {
  const heard: string[] = []
  const listen = { onMessage: (text: string) => heard.push(text), onEnd: () => heard.push('END') }
  // The line that starts with a colon is a comment of the stream and is skipped. What follows the
  // end mark is not heard, and the end is told once.
  answers.push([200, `data: ${base64('你好')}\r\n: note\ndata: [END]\ndata: ${base64('late')}\n`])
  await ServerApi.requestEventSource(url, { a: 1 }, listen)
  expect(heard).toEqual(['你好', 'END'])
})

test('a task of a package with its own HTTP server is followed to its end', async () => {
  const timer = askAtOnce()
  const info = packageInRepo('test/packages/resident')
  const module = Object.assign(await getModule(info), { url })
  const say = (status: string, logs: string) =>
    answers.push([200, JSON.stringify({ code: 0, data: { status, logs: base64(logs) } })])
  const task = { id: 'SoundTts_5', modelConfig: {} }

  // Cut after 30 characters, the first piece ends in `SoundTts`, in the middle of the task's id.
  // The result is found only if the pieces are joined, across an empty log too.
  const line = `done ${marker(task.id, { url: '/a.wav' })}`
  answers.push([200, '{"code":0,"data":{"token":"t"}}'])
  say('running', line.slice(0, 30))
  say('running', '')
  say('success', line.slice(30))
  const { result } = await ServerApi.launcherSubmitConfigJsonAndQuery(module, task)
  expect(result).toEqual({ url: '/a.wav' })
  // One query for each `say`, all with the token that the submission was given.
  expect(asked.slice(-3)).toEqual(Array(3).fill('POST /query {"token":"t"}'))
  expect(heard.at(-1)).toMatchObject({ type: 'taskResult', data: { id: task.id, result } })
  await eventually(() => expect(logOf(info)).toContain(`${line}success`))

  // A message in the result becomes the reason; without one the text points to the model's log.
  for (const [log, reason] of [
    [marker(task.id, { msg: '没有声音' }), '没有声音'],
    ['', '请在模型日志中查看错误日志'],
  ]) {
    answers.push([200, '{"code":0,"data":{"token":"t"}}'])
    say('failed', log)
    await expect(ServerApi.launcherSubmitAndQuery(module, task)).rejects.toThrow(`运行错误：${reason}`)
  }
  // The submission gets no token and runs into its timeout without a query, for a query would use
  // up the answer meant for the cancelling.
  answers.push([200, '{"code":0,"data":{}}'], [200, '{"code":1,"msg":"idle"}'])
  await expect(ServerApi.launcherSubmitAndQuery(module, task, { timeout: 5 })).rejects.toThrow('timeout')
  await expect(ServerApi.launcherCancel(module)).rejects.toThrow('cancel idle')
  timer.mockRestore()
})

test('results are told apart by task and merged', () => {
  const broken = marker('1', { text: 'two lines' }).replace('][', '][\n')
  const text = `a ${marker('1', { url: 'x', End: 1 })} b ${marker('2', { url: 'z' })}
${broken} done
${marker('1', { url: 'y' })}`
  // Later results win field by field: `url` goes from x to y, while `End` stays from the first and
  // `text` comes from the broken one.
  expect(ServerApi.extractResultFromLogs('1', text)).toEqual({ url: 'y', End: 1, text: 'two lines' })
  // Read as a pattern, a dot would match both tasks; the id has to be taken literally.
  expect(ServerApi.extractResultFromLogs('.', text)).toBeNull()

  const found: unknown[] = []
  const reader = createOutputReader(
    () => '1',
    (_lines, result) => found.push(result),
  )
  // Single characters are the hardest way to cut the output: each result must still be reported
  // once, in order and unmerged.
  for (const character of text) reader.take(character)
  reader.end()
  expect(found).toEqual([{ url: 'x', End: 1 }, { text: 'two lines' }, { url: 'y' }])
})

test('packages run in the surroundings that they are promised', async () => {
  const { availablePort, env, getPathEnv, setExtraEnv } = ServerApi
  // Only names with the prefix pass, numbers become text, null is left out, and the application's
  // own values cannot be replaced.
  setExtraEnv({ VELMORA_A: 1, VELMORA_B: null, OTHER: 'x', VELMORA_SERVER_UUID: 'false' })
  // What is not an object changes nothing, so `VELMORA_A` is still there below.
  setExtraEnv('text')
  expect(env()).toEqual({
    VELMORA_A: '1',
    VELMORA_SERVER_API_TOKEN: '',
    VELMORA_SERVER_UUID: expect.not.stringContaining('false'),
  })
  setExtraEnv({})
  expect(env()).not.toHaveProperty('VELMORA_A')

  // `/m/tts2` begins like `/m/tts` but is another folder, so entries must be compared whole. New
  // ones go to the front, the last given first; `/bin` is not repeated.
  vi.stubEnv('PATH', ['/m/tts2', '/bin'].join(delimiter))
  expect(getPathEnv(['/m/tts', '/m/tts/binary', '/bin']).split(delimiter)).toEqual([
    '/m/tts/binary',
    '/m/tts',
    '/m/tts2',
    '/bin',
  ])
  vi.unstubAllEnvs()

  // A port that is asked for wins over the configured one; with neither, the search starts at
  // 50617.
  expect(await availablePort(7, { port: '8' })).toBe(7)
  expect(await availablePort(0, { port: '8' })).toBe(8)
  expect(await availablePort(0, {})).toBeGreaterThanOrEqual(50617)
})
