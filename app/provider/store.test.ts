import { dataRoot, openPage } from '../../test/mapi'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { goodKey, startChatServer } from '../../test/chat-server'
import { useModelStore } from './store'

process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
vi.mock('element-plus', () => ({ ElMessage: vi.fn(() => ({ close() {} })), ElMessageBox: vi.fn() }))

const server = await startChatServer()
afterAll(server.stop)
const document = join(dataRoot, 'storage', 'models.json')
const stored = () => JSON.parse(readFileSync(document, 'utf8'))

/** The page is loaded anew. */
async function open() {
  openPage()
  const store = useModelStore()
  await store.waitInit()
  return store
}

beforeEach(async () => {
  await $mapi.user.save({ data: {} })
  await $mapi.storage.write('models', {})
  for (const name of ['secrets', 'secrets.key']) rmSync(join(dataRoot, name), { force: true })
})

const provider = (store: ReturnType<typeof useModelStore>, id: string) => store.providers.find(one => one.id === id)!

test('what the user sets up is there after a restart, and no document holds a key', async () => {
  const first = await open()
  expect([first.providers.length, first.enabledModels()]).toEqual([44, []])
  for (const id of ['b', 'a']) await first.add({ id, type: 'openai', title: id.toUpperCase() })
  // As a field does with every key that is pressed.
  for (let length = 1; length <= goodKey.length; length++)
    void first.change('a', 'data.apiKey', goodKey.slice(0, length))
  await first.change('a', 'data.apiHost', server.url)
  await first.change('a', 'data.enabled', true)
  await first.modelAdd('a', { id: 'echo', name: 'Echo', group: 'Own' })
  await first.modelEdit('openai', { id: 'gpt-4o', enabled: true })
  await first.modelDelete('openai', 'o1-mini')
  await first.init()

  const second = await open()
  expect(second.providers.slice(0, 3).map(({ id, title }) => [id, title])).toEqual([
    ['a', 'A'],
    ['b', 'B'],
    ['openai', 'OpenAI'],
  ])
  expect(provider(second, 'a').data.apiKey).toBe(goodKey)
  expect(second.enabledModels().map(({ id }) => id)).toEqual(['a|echo'])
  expect(await second.chat('a', 'echo', 'Hello')).toMatchObject({ code: 0, data: { content: 'Hello' } })
  expect(readFileSync(document, 'utf8')).not.toContain(goodKey.slice(0, 5))

  await second.providerDelete('a')
  await second.init()
  expect(await $mapi.secret.all('model')).toEqual({})
  expect((await open()).providers.map(({ id }) => id)).not.toContain('a')
})

test('a model that is added although the list has it already is offered once, also after a restart', async () => {
  const first = await open()
  await first.change('openai', 'data.enabled', true)
  await first.modelEdit('openai', { id: 'gpt-4o', enabled: true })
  await first.modelAdd('openai', { id: 'gpt-4o', name: 'Mine', group: 'Own' })
  for (const store of [first, await first.init().then(open)])
    expect(store.enabledModels().map(({ id, modelName }) => [id, modelName])).toEqual([['openai|gpt-4o', 'Mine']])
})

test('who has chosen a model keeps it, and gets the address and the models that its service has today', async () => {
  const old = { id: 'abab6.5s-chat', name: 'Mine', group: 'abab6', enabled: true }
  const minimax = { apiUrl: 'https://moved.example', apiHost: '', enabled: true, models: [old] }
  await $mapi.storage.write('models', { providerData: { minimax } })
  const store = await open()
  expect(store.enabledModels().map(({ id, modelName }) => [id, modelName])).toEqual([['minimax|abab6.5s-chat', 'Mine']])
  const { apiUrl, data } = provider(store, 'minimax')
  expect([apiUrl, data.models[0].id]).toEqual(['https://api.minimaxi.com/v1/', 'MiniMax-M3'])
})

test('a heading of ours that was stored in another language follows the page', async () => {
  const models = ['Embedding Models', 'Own'].map(group => ({ id: group, group }))
  await $mapi.storage.write('models', { providerData: { o3: { models } } })
  const { data } = provider(await open(), 'o3')
  expect(data.models.slice(-2).map(({ group }) => group)).toEqual(['嵌入模型', 'Own'])
})

test('a change that comes before the first list, or while it is read again, is kept', async () => {
  await (await open()).change('openai', 'data.apiKey', 'first')
  await useModelStore().init()
  openPage()
  const store = useModelStore()
  void store.change('deepseek', 'data.apiKey', 'second')
  const reading = store.init()
  await store.change('openai', 'data.apiHost', 'https://own.example')
  await reading
  await store.init()
  const { data } = provider(await open(), 'openai')
  expect([data.apiKey, data.apiHost]).toEqual(['first', 'https://own.example'])
  expect(provider(useModelStore(), 'deepseek').data.apiKey).toBe('second')
})

test('a key from an earlier document moves to the secrets, and stays where it is as long as it cannot', async () => {
  const old = { providerData: { openai: { apiKey: 'sk-old', apiHost: '', enabled: true } }, userProviders: [] }
  await $mapi.storage.write('models', old)
  const store = await open()
  expect(provider(store, 'openai').data.apiKey).toBe('sk-old')

  const { set } = $mapi.secret
  $mapi.secret.set = async () => Promise.reject(new Error('SecretsLocked'))
  await store.change('openai', 'data.enabled', false)
  await store.init()
  expect(stored()).toEqual(old)
  $mapi.secret.set = set
  await store.change('openai', 'data.enabled', false)
  await store.init()
  expect(stored().providerData.openai).toMatchObject({ apiKey: '', enabled: false })
  expect(provider(await open(), 'openai').data.apiKey).toBe('sk-old')
})

test('a key that is typed while the secrets are locked stays, and is stored once they are open', async () => {
  const store = await open()
  const { set } = $mapi.secret
  $mapi.secret.set = async () => Promise.reject(new Error('SecretsLocked'))
  await store.change('openai', 'data.apiKey', 'sk-typed')
  await store.init()
  expect(provider(store, 'openai').data.apiKey).toBe('sk-typed')
  $mapi.secret.set = set
  await store.init()
  expect(provider(await open(), 'openai').data.apiKey).toBe('sk-typed')
})

test('keys that were locked outlive what the user changes while they are read', async () => {
  const store = await open()
  await store.change('openai', 'data.apiKey', 'sk-kept')
  await store.init()
  const { all } = $mapi.secret
  $mapi.secret.all = async () => Promise.reject(new Error('SecretsLocked'))
  await store.init()
  expect(provider(store, 'openai').data.apiKey).toBe('')
  $mapi.secret.all = async kind => {
    $mapi.secret.all = all
    const keys = await all(kind)
    for (const host of ['a', 'b']) void store.change('deepseek', 'data.apiHost', host)
    return keys
  }
  await store.init()
  expect([provider(store, 'openai').data.apiKey, await all('model')]).toEqual(['sk-kept', { openai: 'sk-kept' }])
})

test('the account brings models that need no key; what is turned off stays so', async () => {
  const qirnu = { apiUrl: server.url, apiKey: goodKey, quota: 5, models: ['echo', { name: 'poor', rate: 2 }] }
  await $mapi.user.save({ data: { qirnu } })
  const first = await open()
  await expect.poll(() => first.enabledModels().map(({ id }) => id)).toEqual(['buildIn|echo', 'buildIn|poor'])
  await first.modelEdit('buildIn', { id: 'echo', enabled: false })
  await first.init()
  expect(readFileSync(document, 'utf8')).not.toContain(goodKey)
  const second = await open()
  await expect.poll(() => second.enabledModels().map(({ id }) => id)).toEqual(['buildIn|poor'])

  const empty = '大模型能量不足，请充值后继续使用'
  expect(await second.chat('buildIn', 'poor', 'Hello')).toEqual({ code: -1, msg: empty })
  await $mapi.user.save({ data: {} })
  await expect.poll(() => second.providers.map(({ id }) => id)).not.toContain('buildIn')
  expect(await second.chat('buildIn', 'poor', 'Hello')).toEqual({ code: -1, msg: 'provider not found' })
})

test('a damaged document is set aside, and the keys outlive it', async () => {
  await (await open()).change('openai', 'data.apiKey', 'sk-kept')
  await useModelStore().init()
  await $mapi.storage.write('models', {})
  writeFileSync(document, '')
  const store = await open()
  await store.change('deepseek', 'data.enabled', true)
  await store.init()
  expect(provider(await open(), 'openai').data.apiKey).toBe('sk-kept')
})
