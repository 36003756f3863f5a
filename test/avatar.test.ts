/** Walks the road from a video of a person and a text to the person speaking it, in the real application. */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TaskRecord } from '../app/task/row'
import { startApplication, type Application } from './application'
import { describeMedia, openClips } from './clips'

declare const __test: typeof import('../app/lib/testActions').TestActions

const { clip, remove } = openClips()
let application: Application
let page: Page

beforeAll(async () => {
  const userData = mkdtempSync(join(tmpdir(), 'velmora-'))
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ lang: 'en-US' }))
  application = await startApplication({ userData })
  page = await application.page('index')
  await application.post('server/install', { path: resolve('test/packages/studio') })
  await page.getByRole('link', { name: 'Digital Human', exact: true }).click()
})
afterAll(async () => {
  await application?.stop()
  remove()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const openTab = (name: string) => page.locator(`[data-section="${name}"]`).click()
const read = (id: number) => page.evaluate(id => __test.getTask(id) as Promise<TaskRecord>, id)
const card = (id: number) => page.locator(`[data-task="${id}"]`)

/** The system's own dialog cannot be clicked from here: the next one answers this file. */
const nextFile = (path: string) => page.evaluate(path => void ($mapi.file.openFile = async () => path as any), path)

async function choose(select: string, option: string) {
  await page.getByRole('combobox', { name: select }).press('Enter')
  await page.getByRole('option', { name: option }).click()
}

test('a person in a video says what a sound file holds', async () => {
  await openTab('videoTemplate')
  await button('Add Video Avatar').click()
  await page.getByPlaceholder('Please input name').fill('Anna')
  await nextFile(clip('upright.mp4'))
  await button('Select Video File').click()
  await button('Save').click()
  const template = page.locator('[data-template]')
  await template.getByText('180x320').waitFor()

  await openTab('videoGen')
  await choose('Select Model', 'Studio')
  await choose('Please select avatar', 'Anna')
  await page.getByText('Local File', { exact: true }).click()
  await nextFile(clip('voice.wav'))
  await page.getByRole('button', { name: 'Select Audio' }).click()
  await button('Start Video Generation').click()
  await card(1).getByText('Success').waitFor()
  const { url } = (await read(1)).result
  expect(describeMedia(url)).toBe('h264 180x320 + aac, 10 s')
  expect(await card(1).locator('video').getAttribute('src')).toBe(`file://${url}`)
})
