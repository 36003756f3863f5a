import { dataRoot } from '../../../test/mapi'
import { readdirSync, readFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { translate } from '../../lang'
import type { TaskRecord } from '../../task/row'
import { copyResults } from './action'

test('every result gets a file of its own in the folder, and none of the folder’s files is replaced', async () => {
  const folder = join(dataRoot, 'out')
  mkdirSync(folder)
  writeFileSync(join(folder, 'old.wav'), 'from before')
  const task = (id: number, title: string, file = `${id}.wav`) => {
    const url = join(dataRoot, file)
    if (file) writeFileSync(url, String(id))
    return { id, title, result: { url } } as unknown as TaskRecord
  }
  const gone = { ...task(5, 'old'), result: { url: join(dataRoot, 'gone.wav') } }
  const pictures = [await $mapi.file.hubSave(task(6, '').result.url), await $mapi.file.hubSave(task(7, '').result.url)]
  const [album, words] = [{ pictures, cover: pictures[0], text: 'two' }, { text: 'one' }].map((result, id) => ({
    ...task(id, `general ${id}`),
    result,
  }))
  const tasks = [task(1, 'a/b'), task(2, 'a/b'), task(3, 'A/B'), task(4, 'old'), gone, album, words]
  await copyResults([task(4, 'old')], folder)
  const errors = await copyResults(tasks, folder)

  const missing = translate('error.fileNotFound')
  expect(errors).toEqual([`#5 old: ${missing}`, `#1 general 1: ${missing}`])
  const files = readdirSync(folder).map(name => [name, readFileSync(join(folder, name), 'utf8')])
  expect(Object.fromEntries(files)).toEqual({
    'a_b.wav': '1',
    'a_b (2).wav': '2',
    'A_B.wav': '3',
    'old.wav': 'from before',
    'old (2).wav': '4',
    'general 0 1.wav': '6',
    'general 0 2.wav': '7',
  })
})
