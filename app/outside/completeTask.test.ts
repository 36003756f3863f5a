import { dataRoot } from '../../test/mapi'
import '../../test/runner'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { httpApiDocEn, httpApiDocZh } from '../../contract/documents'
import type { ServerRecord } from '../../contract/record'
import { eventually } from '../../test/eventually'
import { startRemote } from '../../test/remote'
import { translate } from '../lang'
import { completeTask } from './completeTask'
import { readServerConfig } from '../server/config'
import { newFields, valuesOf } from '../server/paramForm'
import { readRemoteServer } from '../server/remoteServer'
import { useServerStore } from '../server/store'
import type { TaskRecord } from '../task/row'
import { TaskService } from '../task/service'
import { SoundVoiceService } from '../voice/voice'
import { functionCallRegistry } from '../workflow/functions'

/** The tools in an API document, each with its example. */
const rowsOf = (document: string) =>
  [...document.matchAll(/^\| `(\w+)` +\| .*? \| `({.*})` +\|$/gm)].map(
    ([, name, example]) => [name, Object.keys(JSON.parse(example))] as const,
  )

test('every field that the documents name is known to its tool', () => {
  const rows = rowsOf(httpApiDocEn)
  expect(rowsOf(httpApiDocZh)).toEqual(rows)
  for (const [name, fields] of rows) {
    const known = functionCallRegistry.find(tool => tool.name === name)?.complete({})
    if (known) expect([name, Object.keys(known)]).toEqual([name, expect.arrayContaining(fields)])
  }
  expect(rows).not.toEqual([])
})

const servers = useServerStore()
beforeAll(servers.waitReady)
beforeEach(async () => {
  for (const record of servers.records) await servers.delete(record)
})

const install = (name: string, functions: string[], more: Partial<ServerRecord> = {}) =>
  servers.add({
    key: `${name}|1`,
    name,
    title: name,
    version: '1',
    type: 'localDir',
    autoStart: true,
    functions,
    localPath: name,
    settings: [],
    setting: {},
    config: {},
    ...more,
  })

const complete = (biz: string, modelConfig: object, param = {}) =>
  completeTask({ biz, modelConfig, param } as unknown as TaskRecord)

test('a program that names no model gets one that is ready, of this machine before others', async () => {
  await install('own', ['soundTts'])
  await install('cloner', ['soundClone'])
  await install('far', ['soundTts'], { type: 'remote' })
  await install('vendor', ['soundTts'], { type: 'api' })
  await install('stopped', ['soundTts'], { autoStart: false })
  const serverFor = async (modelConfig: object) => (await complete('SoundGenerate', modelConfig)).serverName
  expect(await serverFor({})).toBe('own')
  expect(await serverFor({ ttsServerKey: 'vendor|1' })).toBe('vendor')
  expect(await serverFor({ type: 'SoundClone' })).toBe('cloner')
  await expect(serverFor({ ttsServerKey: 'gone|1' })).rejects.toThrow(/“gone\|1”.*own\|1/)
  expect((await complete('SoundGenerate', { type: null })).modelConfig).toMatchObject({ type: 'SoundTts' })
  await servers.delete({ key: 'own|1' })
  expect(await serverFor({})).toBe('far')

  const param = { speed: 2 }
  const voiceFor = async (soundGenerate: object) =>
    (await complete('LongTextTts', { soundGenerate }, param)).modelConfig!.soundGenerate
  expect(await voiceFor({ ttsServerKey: 'vendor|1' })).toMatchObject({ serverName: 'vendor' })
  expect(await voiceFor({ serverName: 'own' })).toMatchObject({ type: 'SoundTts', ttsParam: param })
})

test('a program gets the saved voice and the saved avatar that it names, or reads which there are', async () => {
  await install('cloner', ['soundClone'])
  await install('newest', ['soundTts', 'soundClone', 'videoGen'])
  const [cloned, spoken] = [
    { type: 'clone' as const, promptUrl: 'https://site.invalid/ann.wav', promptText: 'Hi', param: { tone: 1 } },
    { type: 'tts' as const, param: { speaker: 'Bob' } },
  ]
  const server = { serverKey: 'cloner|1', serverName: 'cloner', serverTitle: '', serverVersion: '1' }
  for (const [title, content] of [
    ['Ann', cloned],
    ['Bob', spoken],
    ['Twin', spoken],
    ['Twin', spoken],
  ] as const)
    await SoundVoiceService.add({ title, content: { ...server, previewUrl: '', previewText: '', ...content } })
  const ann = (await SoundVoiceService.list()).at(-1)!.id
  const ofAnn = { type: 'SoundClone', promptUrl: cloned.promptUrl, promptText: 'Hi', cloneParam: { tone: 1, speed: 2 } }
  for (const voiceId of [ann, String(ann), 'Ann']) {
    const speech = await complete('SoundGenerate', { text: 'Hello', voiceId }, { speed: 2 })
    expect(speech).toMatchObject({ serverName: 'cloner', modelConfig: { ...ofAnn, text: 'Hello' } })
    const long = await complete('LongTextTts', { text: 'Hello', voiceId }, { speed: 2 })
    expect(long.modelConfig!.soundGenerate).toMatchObject({ serverName: 'cloner', ...ofAnn })
  }
  const own = { voiceId: ann, ttsServerKey: 'newest|1', ttsParam: {} }
  expect(await complete('SoundGenerate', own)).toMatchObject({
    serverName: 'newest',
    modelConfig: { type: 'SoundTts' },
  })

  await expect(complete('VideoGen', {})).rejects.toThrow(translate('error.noAvatar'))
  const add = 'INSERT INTO data_video_template (name, video) VALUES (?, ?)'
  const first = await $mapi.db.insert(add, ['Ann', 'ann.mp4'])
  await $mapi.db.insert(add, ['Bob', 'bob.mp4'])
  const avatars: [object, string][] = [
    [{ videoTemplateId: first }, 'ann.mp4'],
    [{ videoTemplateId: 'Ann' }, 'ann.mp4'],
    [{ videoTemplateName: 'Ann' }, 'ann.mp4'],
    [{ videoTemplateId: first, videoTemplateUrl: 'own.mp4' }, 'own.mp4'],
    [{}, 'bob.mp4'],
  ]
  for (const [named, videoTemplateUrl] of avatars)
    expect([named, await complete('VideoGen', named)]).toMatchObject([named, { modelConfig: { videoTemplateUrl } }])
  await expect(complete('VideoGen', { videoTemplateId: 99 })).rejects.toThrow(`${first} (Ann)`)
  for (const voiceId of ['Twin', 99])
    await expect(complete('SoundGenerate', { voiceId })).rejects.toThrow(`${ann} (Ann)`)
})

test('a program that gives a setting which the form would not take reads why', async () => {
  const speedFor = async (speed: unknown) => (await complete('VideoSpeed', { speed })).modelConfig!.speed
  expect(await speedFor('1.5')).toBe(1.5)
  for (const speed of ['fast', -1]) await expect(speedFor(speed)).rejects.toThrow('请设置有效的播放速度')
})

test('a file that a program lays over one of a saved voice goes to the server on another machine', async () => {
  const fields = ['mood', 'noise'].map(name => ({ name, type: 'audio' }))
  const remote = await startRemote({ functions: { soundTts: { param: fields } } })
  const rack = await readRemoteServer(remote.url)
  await servers.add(rack)
  const form = newFields((await readServerConfig(rack)).functions.soundTts.param)
  const [saved, own] = ['saved.wav', 'own.wav'].map(name => join(dataRoot, name))
  for (const file of [saved, own]) writeFileSync(file, file)
  form[0].value = saved
  const server = { serverKey: rack.key, serverName: rack.name, serverTitle: '', serverVersion: rack.version }
  const content = { ...server, type: 'tts' as const, previewUrl: '', previewText: '', param: valuesOf(form) }
  await SoundVoiceService.add({ title: 'Rita', content })

  const asked = await complete('SoundGenerate', { text: 'Hello', voiceId: 'Rita' }, { mood: own, noise: own })
  const id = await TaskService.submit({ biz: 'SoundGenerate', ...asked })
  await eventually(async () => expect(await TaskService.get(id)).toMatchObject({ status: 'success' }))
  expect(remote.files.map(({ content }) => content)).toEqual([own, expect.any(String)])
  expect(remote.task().modelConfig.param).toMatchObject({ mood: '/stored/1', noise: '/stored/1' })
  await remote.stop()
})
