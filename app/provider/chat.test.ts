import '../../test/mapi'
import { afterAll, expect, test } from 'vitest'
import { goodKey, startChatServer } from '../../test/chat-server'
import { changeLocale, waitLocaleReady } from '../lang'
import { withJson } from './answer'
import { ChatClient, type ChatConfig, type ChatOption } from './chat'
import { modelLogo } from './modelLogo'

const server = await startChatServer()
afterAll(server.stop)
await waitLocaleReady()
await changeLocale('en-US')

test.each([
  ['https://a.example', '', 'https://a.example/v1/chat/completions'],
  ['https://a.example/', '', 'https://a.example/chat/completions'],
  ['https://a.example', 'http://127.0.0.1:1234/v1', 'http://127.0.0.1:1234/v1/chat/completions'],
  ['https://a.example/api/v3/', '', 'https://a.example/api/v3/chat/completions'],
  ['https://a.example/openai', '', 'https://a.example/openai/v1/chat/completions'],
  ['https://a.example', ' http://b.example/x/chat/completions\n', 'http://b.example/x/chat/completions'],
  ['', '', ''],
])('a provider at "%s", moved to "%s" by the user, is asked at "%s"', (apiUrl, apiHost, url) => {
  expect(ChatClient.apiUrl('openai', apiUrl, apiHost)).toBe(url)
})

const ask = (modelId: string, option: ChatOption = {}, config: Partial<ChatConfig> = {}) =>
  ChatClient.chat('Hello', option, {
    type: 'openai',
    modelId,
    apiUrl: server.url,
    apiHost: '',
    apiKey: goodKey,
    ...config,
  })

test('a model gets the question with what belongs to it, and its answer comes back as it is', async () => {
  const copied = { apiKey: `\u200B${goodKey}\n` }
  expect(await ask('echo', { systemPrompt: 'Be kind', extra: { temperature: 0 } }, copied)).toEqual({
    code: 0,
    msg: 'ok',
    data: { content: 'Hello' },
  })
  const messages = [
    { role: 'system', content: 'Be kind' },
    { role: 'user', content: 'Hello' },
  ]
  expect(server.asked.at(-1)).toEqual({
    url: '/v1/chat/completions',
    body: { model: 'echo', messages, temperature: 0 },
  })
})

test.each(['no browser', 'no thoughts'])('a service that wants %s answers', async model => {
  expect(await ask(model)).toMatchObject({ data: { content: 'Hello' } })
})

const thought = { type: 'reasoning', text: 'Hm' }
test.each([
  ['<think>\nHm\n</think>\n\nYes', 'Yes'],
  ['Hm\n</think>\n\nYes', 'Yes'],
  ['\n<think></think>Write </think> behind it', 'Write </think> behind it'],
  ['<think>Hm, and then the answer was cut off', ''],
  [' Write <think> and </think>', ' Write <think> and </think>'],
  [[thought, { type: 'text', text: 'Yes' }, { type: 'text', text: ' <b>' }], 'Yes <b>'],
  [[thought], ''],
  [null, undefined],
])('of %j the answer alone is taken', async (content, answer) => {
  expect((await ask('told', { extra: { content } })).data).toEqual({ content: answer })
})

test.each([
  ['a refused key, which is not repeated', 'echo', { apiKey: 'sk-wrong-0123456789' }, /^Request failed: 401\n.*\*\*\*/],
  ['an unknown model', 'unknown', {}, /^Request failed: 404\n.*No model .*unknown/],
  ['a page in place of an answer', 'html', {}, /^Response is not json: 200\n<h1>/],
  ['JSON that says something else', 'nonsense', {}, /^Invalid response format: {"hello":"world"}$/],
  ['half an answer', 'half', {}, /^Failed to parse return data: /],
  ['no answer in time', 'silent', { timeLimit: 100 }, /^ProcessTimeout$/],
  ['an answer without end', 'endless', {}, /^AnswerTooLong$/],
  ['nobody there', 'echo', { apiHost: 'http://127.0.0.1:1' }, /^http:\/\/127.0.0.1:1 does not answer/],
  ['a text in place of a key', 'echo', { apiKey: '密钥' }, /^This is no API key/],
  ['no address', 'echo', { apiUrl: '' }, /^Please input API URL$/],
  ['an address without its beginning', 'echo', { apiHost: '127.0.0.1:1' }, /^“127.0.0.1:1.*” is no full web address/],
  ['an address with a blank', 'echo', { apiHost: 'http://my host' }, /^“http:\/\/my host.*” is no full web address/],
  ['an unknown protocol', 'echo', { type: 'smoke' }, /^Unsupported provider type: smoke$/],
])('%s is told', async (_case, model, config, text) => {
  await expect(ask(model, {}, config)).rejects.toThrow(text)
})

test.each<[object, string]>([
  [{ finish_reason: 'length' }, 'Half'],
  [{ finish_reason: 'network_error' }, 'Request failed: network_error'],
  [{ finish_reason: 'error', error: { code: 502, message: 'Lost' } }, 'Request failed: Lost'],
])('half a text that ends with %j gives "%s"', async (end, outcome) => {
  server.answers.ended = response =>
    response
      .setHeader('Content-Type', 'application/json')
      .end(JSON.stringify({ choices: [{ message: { content: 'Half' }, ...end }] }))
  expect(await ask('ended').then(({ data }) => data!.content, String)).toBe(outcome)
})

test.each([
  ['{"a":1}', { a: 1 }],
  ['```json\n{"a":1}\n```', { a: 1 }],
  [' ```\n[1]```', [1]],
  ['', 'Response data is empty'],
  ['Sure! {', 'Failed to parse return data:Sure! {'],
])('what a model writes as %j is read as %j', (content, read) => {
  const { code, msg, data } = withJson({ code: 0, msg: 'ok', data: { content } })
  expect(code ? msg : data!.json).toEqual(read)
})

test('a model has the logo of the first maker whose pattern fits', () => {
  const ids = ['gpt-4o-mini', 'o3-mini', 'text-embedding-v2', 'Doubao-embedding', 'Qwen/QVQ-72B', '360gpt-pro', 'x', '']
  expect(ids.map(modelLogo)).toEqual(['GPT-4', 'OpenAI o1', 'Qwen', 'Doubao', 'Qwen', '360', 'ChatGPT', ''])
})
