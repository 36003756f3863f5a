import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { MainProcessMessage } from '../contract/message'
import type { DesktopWindow } from '../shell/types'
import { ownFolders } from '../test/folders'
import { ask } from './channels'
import { config } from './config'
import { runtime } from './runtime'
import './storage'

/** Stands for the main window and keeps what it is told. */
function listen() {
  const heard: unknown[] = []
  const window = { send: (message: MainProcessMessage) => heard.push(message.data) }
  runtime.mainWindow = window as unknown as DesktopWindow
  onTestFinished(() => void (runtime.mainWindow = null))
  return heard
}

test('a setting is stored with its fallback when first read, and pages hear only of changes that pages make', async () => {
  const { dataRoot } = ownFolders()
  const heard = listen()
  expect(await ask('config:get', 'lang', 'zh-CN')).toBe('zh-CN')
  expect(await ask('config:get', 'lang', 'en-US')).toBe('zh-CN')
  config.set('httpServerPort', 1)
  await ask('config:getEnv', 'mode', 'first')
  expect(await ask('config:allEnv')).toEqual({ mode: 'first' })
  expect(heard).toEqual([])

  await ask('config:set', 'lang', 'en-US')
  await ask('config:setEnv', 'mode', 'second')
  expect(heard).toEqual([
    { type: 'ConfigChange', data: { key: 'lang', value: 'en-US' } },
    { type: 'ConfigEnvChange', data: { key: 'mode', value: 'second' } },
  ])
  expect(JSON.parse(readFileSync(join(dataRoot, 'config.json'), 'utf8'))).toEqual({ lang: 'en-US', httpServerPort: 1 })
})

test('a stored document is made by the first change, and no name leads out of the folder', async () => {
  const { dataRoot } = ownFolders()
  const file = join(dataRoot, 'storage/models.json')
  expect(await ask('storage:read', 'models', { not: 'used' })).toEqual({})
  expect(existsSync(file)).toBe(false)
  await ask('storage:write', 'models', { userProviders: [] })
  expect(await ask('storage:get', 'models', 'userProviders', null)).toEqual([])
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ userProviders: [] })

  writeFileSync(join(dataRoot, 'secret.json'), '{"key":1}')
  for (const name of ['../secret', '..\\secret', join(dataRoot, 'secret'), ''])
    await expect(ask('storage:read', name, null)).rejects.toThrow('StorageNameInvalid')
})
