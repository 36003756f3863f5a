import { readFileSync } from 'node:fs'
import type { IncomingHttpHeaders } from 'node:http'
import { afterAll, expect, test, vi } from 'vitest'
import type { ApiVoiceConfig } from '../../contract/speech-vendor'
import { serve } from '../../test/serve'
import { ask } from '../channels'
import { mainTranslate } from '../lang'
import './channels'
import { askAtOnce, serverInfo } from './fixture'

/** Stands in for the vendors, and for where one of them keeps its sounds. */
const asked: { url: string; headers: IncomingHttpHeaders; body: any }[] = []
let answer: [status: number, body: string] = [200, '']
/** What comes before that. */
const refusals: (typeof answer)[] = []
const { url, stop } = await serve(async (request, response) => {
  const body = Buffer.concat(await request.toArray()).toString()
  asked.push({ url: request.url!, headers: request.headers, body: body && JSON.parse(body) })
  const [status, text] = request.method === 'GET' ? [200, 'sound'] : (refusals.shift() ?? answer)
  response.writeHead(status).end(text)
})
afterAll(stop)
process.env.VELMORA_VOLCENGINE_URL = process.env.VELMORA_DASHSCOPE_URL = url

const base64 = (text: string) => Buffer.from(text).toString('base64')
const volcengine = { provider: 'volcengine', apiKey: 'key' }
const aliyun = { provider: 'aliyun', apiKey: 'key' }
const piece = (text: string) => JSON.stringify({ code: 0, data: base64(text) })
const endless = `{"code":${'0'.repeat(200_000)}`
const sound = (audio: object) => JSON.stringify({ output: { audio } })

/** What was spoken, or why nothing was. */
const speak = async (config: ApiVoiceConfig, status: number, body: string) => {
  answer = [status, body]
  const { msg, data } = await ask('server:apiVoiceTest', config)
  return data ? readFileSync(data.url, 'utf8') : msg
}

test.each<[string, ApiVoiceConfig, number, string, string]>([
  ['one message', volcengine, 200, piece('one'), 'one'],
  ['a stream', volcengine, 200, `data: ${piece('on')}\ndata:${piece('e')}\n{"code":20000000}\n`, 'one'],
  ['messages in other text', volcengine, 200, `x${piece('one')}y`, 'one'],
  ['a refusal', volcengine, 200, '{"header":{"code":45,"message":"no credit"}}', '火山引擎语音合成失败：45: no credit'],
  [
    'half a text',
    volcengine,
    200,
    `${piece('on')}\n{"code":7,"message":"too fast"}\n`,
    '火山引擎语音合成失败：7: too fast',
  ],
  ['nothing', volcengine, 500, '', '火山引擎语音合成失败（HTTP 500）'],
  ['a code without end', volcengine, 200, endless, `火山引擎语音合成失败：${endless.slice(0, 300)}`],
  ['a sound', aliyun, 200, sound({ data: base64('two') }), 'two'],
  ['an address', aliyun, 200, sound({ url: `${url}/a.wav` }), 'sound'],
  ['a refusal', aliyun, 400, '{"message":"bad voice"}', '阿里云语音合成失败：bad voice'],
  [
    'a quota that is used up',
    aliyun,
    429,
    '{"code":"Throttling.AllocationQuota","message":"Free allocated quota exceeded."}',
    '阿里云语音合成失败：Free allocated quota exceeded.',
  ],
  ['a web page', aliyun, 200, '<html>', '阿里云语音合成失败：<html>'],
  ['no key', { provider: 'aliyun' }, 200, '', '阿里云百炼需要填写 API Key'],
  ['no key but a text', { ...aliyun, apiKey: '密钥' }, 200, '', mainTranslate('error.noApiKey')],
  ['an unknown vendor', { provider: 'foo' }, 200, '', '不支持的语音厂商：foo'],
])('%s from %o is heard as such', async (_what, config, status, body, heard) => {
  expect(await speak(config, status, body)).toBe(heard)
})

test.each<[ApiVoiceConfig, number, string, string]>([
  [volcengine, 200, '{"header":{"code":45000000,"message":"quota exceeded for types: concurrency"}}', piece('one')],
  [aliyun, 429, '{"code":"Throttling.AllocationQuota","message":"quota exceeded"}', sound({ data: base64('one') })],
])('%o speaks, too, when it takes no more texts for the moment', async (config, status, refusal, body) => {
  const timer = askAtOnce()
  refusals.push([status, refusal], [status, refusal])
  expect(await speak(config, 200, body)).toBe('one')
  timer.mockRestore()
})

test('texts that wait for a vendor that takes none any more give up together', async () => {
  const timer = askAtOnce()
  asked.length = 0
  const now = performance.now.bind(performance)
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + asked.length * 20_000)
  const texts = Array.from({ length: 9 }, () => speak(aliyun, 429, '{"message":"too many"}'))
  expect(new Set(await Promise.all(texts))).toEqual(new Set(['阿里云语音合成失败：too many']))
  expect(asked.length).toBeLessThan(30)
  clock.mockRestore()
  timer.mockRestore()
})

test('the key goes to the vendor and nowhere else', async () => {
  asked.length = 0
  const elsewhere = url.replace('127.0.0.1', 'localhost')
  const copied = { ...aliyun, apiKey: '\u200Bkey' }
  expect(await speak(copied, 200, sound({ url: `${elsewhere}/a.wav` }))).toBe('sound')
  expect(asked.map(({ headers }) => headers.authorization)).toEqual(['Bearer key', undefined])
})

test('a server that was added with a model that has ended speaks with the one of today', async () => {
  asked.length = 0
  for (const model of ['qwen-tts', '', 'own']) await speak({ ...aliyun, model }, 200, sound({ data: base64('a') }))
  expect(asked.map(({ body }) => body.model)).toEqual(['qwen3-tts-flash', 'qwen3-tts-flash', 'own'])
})

test('a server of a vendor speaks with the voice and the speed of its form, any number at once', async () => {
  const server = serverInfo('api-voice', { type: 'api', config: { apiConfig: { ...volcengine, defaultVoice: 'own' } } })
  const [speaker, speed] = (await ask('server:config', server)).data!.functions.soundTts.param!
  expect(speaker).toMatchObject({
    defaultValue: 'own',
    options: expect.arrayContaining([{ value: 'own', label: 'own' }]),
  })
  asked.length = 0
  answer = [200, piece('one')]
  const call = (param: object) =>
    ask('server:callFunction', server, 'soundTts', { id: 'a', result: {}, param, text: 'a' })
  const params = [{ [speaker.name]: 'anna', [speed.name]: '1.1' }, { speed: 'abc' }, { speed: 0.2 }, { speed: 3 }]
  const answers = await Promise.all(params.map(call))
  expect(answers.map(({ data }) => data.type)).toEqual(params.map(() => 'success'))
  const sent = asked
    .map(({ body }) => body.req_params)
    .map(({ speaker, speed_ratio, audio_params }) => [speaker, speed_ratio, audio_params.speech_rate])
  expect(sent.sort()).toEqual([
    ['anna', 1.1, 10],
    ['own', 0.2, -50],
    ['own', 1, 0],
    ['own', 3, 100],
  ])
})
