/** Walks through what the settings set up, and what the maker's site has for the user. */
import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { startSite } from './site'

const site = await startSite()
const userData = mkdtempSync(join(tmpdir(), 'velmora-'))
const opened = join(userData, 'opened')
const changed = { HOME: userData, PATH: `${userData}:${process.env.PATH}`, VELMORA_SITE: site.url }
const old = Object.fromEntries(Object.keys(changed).map(name => [name, process.env[name]]))
let application: Application
let page: Page

beforeAll(async () => {
  Object.assign(process.env, changed)
  writeFileSync(join(userData, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${opened}\n`)
  chmodSync(join(userData, 'xdg-open'), 0o755)
  mkdirSync(join(userData, 'storage'))
  writeFileSync(
    join(userData, 'storage', 'data.json'),
    JSON.stringify({ SoundGenerateReplaceContent: ['damaged', null] }),
  )
  Object.assign(site.answers, {
    '/app_manager/updater': () => ({ version: '9.0.0' }),
    '/app_manager/guide': () => '<h1>Welcome</h1>',
    '/feedback_ticket': () => '<a href="https://other.example/help">Help</a>',
  })
  application = await startApplication({ userData, config: { lang: 'en-US' } })
  page = await application.page('index')
})
afterAll(async () => {
  await application?.stop()
  for (const [name, value] of Object.entries(old))
    if (value === undefined) delete process.env[name]
    else process.env[name] = value
  site.stop()
})

const button = (name: string) => page.getByRole('button', { name })
const shown = (path: string) => application.pageOfWeb(site.url + path)

test('new users are guided once; a new version is offered at the start; feedback goes to the site', async () => {
  await (await shown('/app_manager/guide')).getByText('Welcome').waitFor()
  await page.getByText('New version 9.0.0 found').waitFor()
  await button('Confirm').click()
  await expect.poll(() => existsSync(opened) && readFileSync(opened, 'utf8')).toBe(`${site.url}/app_manager/download\n`)
  expect(JSON.parse(readFileSync(join(userData, 'config.json'), 'utf8')).guideWatched).toBe(true)

  await page.getByRole('link', { name: 'Settings', exact: true }).click()
  await button('Feedback').click()
  await (await shown('/feedback_ticket')).getByText('Help').click()
  await expect.poll(() => readFileSync(opened, 'utf8')).toContain('https://other.example/help')
})

test('one click puts the command-line tool where a shell finds it; a new token holds at once', async () => {
  await button('Install to System').click()
  await page.getByText('Installed to ~/.local/bin/velmora').waitFor()
  const env = { ...application.env, PATH: `${userData}/.local/bin:${process.env.PATH}` }
  const list = () => execFileSync('velmora', ['serverList'], { env, encoding: 'utf8' })
  expect(list()).toBe('No models are installed.\n')

  const token = page.getByPlaceholder('Access Token')
  await token.fill('我的')
  await token.press('Enter')
  await page.getByText('Access token saved').waitFor()
  expect(readFileSync(join(userData, 'cli-auth.json'), 'utf8')).toContain('"token":"我的"')
  expect(list()).toBe('No models are installed.\n')
})

test('a damaged word list can be reset', async () => {
  const stored = () => page.evaluate(() => $mapi.storage.get('data', 'SoundGenerateReplaceContent', ''))
  await button('Voice Synthesis Optimization').click()
  await button('Restore Default').click()
  await expect.poll(stored).toHaveLength(10)
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).first().click()
  await button('Save').click()
  await page.getByText('Save Success').waitFor()
  expect(await stored()).toHaveLength(9)
})
