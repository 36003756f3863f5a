/*
 * Runs the hub functions against real files below `dataRoot`: what a task answers is saved, a
 * chosen folder is tried out, and a stored record takes its file with it. One sound file, written
 * before the first test, is the source for several of them, so a test must not change or delete
 * it. A server or another hub root that a test sets up is undone through `onTestFinished`, since
 * later tests use the same hub.
 */
import { dataRoot } from '../../test/mapi'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { serve } from '../../test/serve'
import { DataStorageService } from './dataStorage'
import { hubFolderIn, hubSaveOneFile, hubSaveResultFiles } from './hub'

const sound = join(dataRoot, 'sound.wav')
/**
 * The name that a file gets in the hub is not known beforehand, so only folder and extension are
 * compared. `sound` itself lies outside the hub and does not match.
 */
const inHub = expect.stringMatching(`^${dataRoot}/hub/.*\\.wav$`)
beforeAll(() => writeFileSync(sound, 'sound'))

// `text` names a file that exists and yet stays, as fields of that name hold words. `package.json`
// stays because a relative path is not taken for a file.
test.each<[string, definitions: { name: string; type: any }[] | null, saved: object]>([
  [
    'all that are files',
    null,
    { file: inHub, parts: [{ file: inHub }], other: inHub, text: sound, word: 'package.json' },
  ],
  ['those that the model calls files', [{ name: 'file', type: 'file' }], { file: inHub, other: sound, text: sound }],
])('of a result %s are kept', async (_, definitions, saved) => {
  const result = { file: sound, parts: [{ file: sound }], other: sound, text: sound, word: 'package.json' }
  const kept = await hubSaveResultFiles(result, definitions)
  expect(kept).toMatchObject(saved)
  // What is named twice is there once.
  if (!definitions) expect(kept.parts[0].file).toBe(kept.file)
})

test('a result on the web is fetched; without it its address stays', async () => {
  const { url: address, stop } = await serve(({ url }, response) =>
    response.writeHead(url === '/a.wav!small?b=c.exe' ? 200 : 404).end('web'),
  )
  onTestFinished(stop)
  // The extension comes from the path, cut at the `!`: `wav!small` gives `wav`. Were the `.exe` of
  // the query taken, `inHub` would not match.
  const saved = await hubSaveOneFile(`${address}/a.wav!small?b=c.exe`)
  expect([saved, readFileSync(saved, 'utf8')]).toEqual([inHub, 'web'])
  // Nothing was promised here, so the 404 ends it after one try, without a pause.
  expect(await hubSaveOneFile(`${address}/none.wav`)).toBe(`${address}/none.wav`)
})

// `within` is what the answer adds to the chosen folder. A folder that holds nothing but `file`
// counts as a hub already and gets no folder of its own within.
test.each<[string, holds: string[], within: string]>([
  ['is empty', [], ''],
  ['holds files of the user', ['holiday.mp4'], '/Velmora'],
  ['holds such a folder already', ['Velmora/file/a.mp4', 'holiday.mp4'], '/Velmora'],
  ['was the hub before', ['file/20250101/a.mp4'], ''],
])('a chosen folder that %s does not mix the files of the user with ours', async (name, holds, within) => {
  const chosen = join(dataRoot, name)
  await $mapi.file.mkdir(chosen)
  for (const file of holds) await $mapi.file.write(join(chosen, file), '')
  expect(await hubFolderIn(chosen)).toBe(chosen + within)
  // Trying whether it can be written to leaves nothing behind.
  expect(await $mapi.file.list(chosen)).toHaveLength(holds.length)
  expect((await $mapi.file.listAll(chosen)).map(({ path }) => path)).toEqual(holds)
})

test('a folder in which nothing can be written does not become the hub', async () => {
  const chosen = join(dataRoot, 'program')
  const taken = join(chosen, 'Velmora')
  // A file takes the name that the hub's own folder would have, so the trial has to write below a
  // file and fails.
  await $mapi.file.write(taken, 'no folder')
  await expect(hubFolderIn(chosen)).rejects.toThrow(`'${taken}'`)
})

test('a file that cannot be kept is no success', async () => {
  await $mapi.config.set('hubRoot', join(sound, 'no-folder'))
  onTestFinished(() => $mapi.config.set('hubRoot', ''))
  await expect(hubSaveOneFile(sound)).rejects.toThrow()
})

test('the file of a stored record goes with the last record that names it', async () => {
  const url = await hubSaveOneFile(sound)
  for (const title of ['one', 'two']) await DataStorageService.add('Voice', { title, content: { url } })
  // The list begins with the newest record, hence `two` before `one`.
  const [two, one] = await DataStorageService.list('Voice')
  expect([one.title, two.content]).toEqual(['one', { url }])
  await DataStorageService.delete(one)
  // `two` still names the file.
  expect(existsSync(url)).toBe(true)
  await DataStorageService.delete(two)
  expect([existsSync(url), await DataStorageService.count('Voice')]).toEqual([false, 0])
})
