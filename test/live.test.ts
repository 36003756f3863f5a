/** Walks from an empty application to a live that is seen, and through what happens there. */
import { cpSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { startApplication, until, type Application } from './application'
import { openClips } from './clips'

const { clip, remove } = openClips()
const userData = mkdtempSync(join(tmpdir(), 'velmora-'))
const folder = join(userData, 'live')
let application: Application
let page: Page

beforeAll(async () => {
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ lang: 'en-US' }))
  cpSync('test/packages/live', folder, { recursive: true })
  application = await startApplication({ userData })
  page = await application.page('index')
  await application.post('server/install', { path: resolve('test/packages/studio') })
  await page.getByRole('link', { name: 'Live', exact: true }).click()
})
afterAll(async () => {
  await application?.stop()
  remove()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const openTab = (name: string) => page.locator(`[data-section="${name}"]`).click()
const nextFile = (path: string) => page.evaluate(path => void ($mapi.file.openFile = async () => path as any), path)

async function choose(select: string, option: string) {
  await page.getByRole('combobox', { name: select }).press('Enter')
  await page.getByRole('option', { name: option }).click()
}

test('the console leads from nothing to a live whose stream plays', async () => {
  await button('Load Live Model').waitFor()
  await application.post('server/install', { path: folder })

  await button('Add Live Avatar').first().click()
  await page.getByText('The person will say whatever you write').waitFor()
  await button('Add Live Avatar').click()
  await page.getByPlaceholder('Please input name').fill('Marlene')
  await nextFile(clip('upright.mp4'))
  await button('Select Video File').click()
  await button('Save').click()
  await page.locator('[data-template]').getByText('180x320').waitFor()

  await openTab('monitor')
  await button('Add Voice').click()
  await button('Add').click()
  await page.getByPlaceholder('Enter voice name').fill('Calm')
  await choose('Select Model', 'Studio')
  await button('Save').click()
  await page.locator('[data-voice]').getByText('Calm').waitFor()

  await openTab('monitor')
  await button('Add Knowledge').click()
  await button('Add Knowledge').click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Opening hours')
  await page.getByRole('textbox', { name: 'Standard Speech' }).fill('We are here from six')
  await button('Save').click()
  await page.locator('[data-record]').getByText('We are here from six').waitFor()

  await openTab('monitor')
  await button('Start Model').click()
  await choose('Please select avatar', 'Marlene')
  await choose('Select Voice', 'Calm')
  await button('Set to Avatar Size').click()
  await button('Start Live').click()
  await button('Stop Live').waitFor()
  await page.getByText('180 x 320').waitFor()
  await button('Preview').click()
  const video = page.locator('video')
  await until('the stream', () => video.evaluate((video: HTMLVideoElement) => video.currentTime > 0.5))
})
