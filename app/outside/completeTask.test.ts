import '../../test/mapi'
import { expect, test } from 'vitest'
import { httpApiDocEn, httpApiDocZh } from '../../contract/documents'
import type { ServerRecord } from '../../contract/record'
import { completeTask } from './completeTask'
import { useServerStore } from '../server/store'
import type { TaskRecord } from '../task/row'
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
  expect(rows.length).toBeGreaterThan(20)
})

test('a program that names no model gets the first that can do the work', async () => {
  const servers = useServerStore()
  await servers.waitReady()
  for (const [name, functions] of Object.entries({ cloner: ['soundClone'], other: ['soundTts'], newest: ['soundTts'] }))
    await servers.add({ key: `${name}|1`, name, version: '1', functions, localPath: name } as ServerRecord)
  const serverFor = async (modelConfig: object) =>
    (await completeTask({ biz: 'SoundGenerate', modelConfig } as TaskRecord)).serverName
  expect(await serverFor({})).toBe('newest')
  expect(await serverFor({ ttsServerKey: 'other|1' })).toBe('other')
  expect(await serverFor({ type: 'SoundClone' })).toBe('cloner')
  const open = { biz: 'SoundGenerate', modelConfig: { type: null } } as unknown as TaskRecord
  expect((await completeTask(open)).modelConfig).toMatchObject({ type: 'SoundTts' })

  const param = { speed: 2 }
  const voiceFor = async (soundGenerate: object) =>
    (await completeTask({ biz: 'LongTextTts', modelConfig: { soundGenerate }, param } as unknown as TaskRecord))
      .modelConfig
  expect(await voiceFor({ ttsServerKey: 'other|1' })).toMatchObject({ soundGenerate: { serverName: 'other' } })
  expect(await voiceFor({ serverName: 'other' })).toMatchObject({
    soundGenerate: { type: 'SoundTts', ttsParam: param },
  })
})

test('a program that gives a setting which the form would not take reads why', async () => {
  const speedFor = async (speed: unknown) => {
    const modelConfig: TaskRecord['modelConfig'] = { speed }
    return (await completeTask({ biz: 'VideoSpeed', modelConfig } as TaskRecord)).modelConfig!.speed
  }
  expect(await speedFor('1.5')).toBe(1.5)
  for (const speed of ['fast', -1]) await expect(speedFor(speed)).rejects.toThrow('请设置有效的播放速度')
})
