import '../../test/mapi'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { dataRoot } from '../../test/mapi'
import { changeLocale } from '../lang'
import { useServerStore } from './store'
import { findObstacle, readLocalPackage } from './localPackage'

await changeLocale('en-US')

function writePackage(folder: string, config: string | object) {
  mkdirSync(join(dataRoot, folder), { recursive: true })
  const path = join(dataRoot, folder, 'config.json')
  writeFileSync(path, typeof config === 'string' ? config : JSON.stringify(config))
  return path
}

test.each([
  ['no JSON', '{ "name": ', 'cannot be read'],
  ['a list', [], '"name" must be of type string'],
  ['a program of another kind', { version: '1' }, '"name" must be of type string'],
  ['a version that is a number', { name: 'a', version: 1 }, '"version" must be of type string'],
  ['functions as one text', { name: 'a', functions: 'asr' }, '"functions" must be of type string[]'],
  ['settings that are texts', { name: 'a', settings: ['gpu'] }, '"settings" must be of type object[]'],
  [
    'a command as one text',
    { name: 'a', ziruVizuva: { entryArgs: 'speak.py' } },
    '"ziruVizuva.entryArgs" must be of type string[]',
  ],
  ['the name of a cloud model', { name: 'CloudVoice' }, '"CloudVoice" is not allowed'],
  ['a version that ends the name', { name: 'a', version: '1|2' }, '"1|2" is not allowed'],
])('a config.json with %s is refused with its path and the reason', async (_what, config, reason) => {
  const path = writePackage('broken', config)
  const refusal = await readLocalPackage(path).catch(error => error.message)
  expect(refusal).toContain(path)
  expect(refusal).toContain(reason)
})

test.each([
  [{}, undefined],
  [{ platformName: '__ANY__', serverRequire: '>=2.0' }, undefined],
  [{ platformName: 'amiga' }, 'error.modelPlatformMismatch'],
  [{ platformArch: 'z80' }, 'error.modelArchMismatch'],
  [{ serverRequire: '>99' }, 'error.softwareVersionMismatch'],
])('whether a package with %j can be added', async (more, obstacle) => {
  const record = await readLocalPackage(writePackage('good', { name: 'good', ...more }))
  expect(await findObstacle(record)).toBe(obstacle)
})

test('a name and version that are there already cannot be added again', async () => {
  writePackage('model/twin-1.0.0', { name: 'another' })
  const twin = await readLocalPackage(writePackage('twin', { name: 'twin' }))
  expect(await findObstacle(twin)).toBe('error.modelVersionExists')

  const added = await readLocalPackage(writePackage('first', { name: 'first', version: '2' }))
  await useServerStore().add(added)
  expect(await findObstacle(added)).toBe('error.modelVersionExists')
})
