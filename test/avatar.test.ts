/** Walks the road from a video of a person and a text to the person speaking it, in the real application. */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { clickOn, startApplication, until, type Application } from './application'
import { withClips } from './cases'
import { describeMedia, openClips } from './clips'
import { endedTask, readTask, submitTask } from './tasks'

const { clip, remove } = openClips()
let application: Application
let page: Page

const userData = mkdtempSync(join(tmpdir(), 'velmora-'))

async function start(config?: object) {
  application = await startApplication({ userData, config })
  page = await application.page('index')
  await page.getByRole('link', { name: 'Digital Human', exact: true }).click()
}

beforeAll(async () => {
  await start({ lang: 'en-US' })
  await application.post('server/install', { path: resolve('test/packages/studio') })
})
afterAll(async () => {
  await application?.stop()
  remove()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const openTab = (name: string) => page.locator(`[data-section="${name}"]`).click()
const read = (id: number) => readTask(page, id)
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
  await page.locator('input:focus').fill('Anna')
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
  await clickOn(button('Start Video Generation'), card(1))
  await card(1).getByText('Success').waitFor()
  expect(await page.locator('[data-task]').count()).toBe(1)
  const { url } = (await read(1)).result
  expect(describeMedia(url)).toBe('h264 180x320 + aac, 10 s')
  expect(await card(1).locator('video').getAttribute('src')).toBe(`file://${url}`)
})

test('a person says a text with one click, and no speech is made twice when the application is cut off', async () => {
  await openTab('voice')
  await button('Add Voice').click()
  await page.getByPlaceholder('Enter voice name').fill('Calm')
  await choose('Select Model', 'Studio')
  await button('Save').click()
  await page.locator('[data-voice]').getByText('Calm').waitFor()

  await openTab('VideoGenFlow')
  await choose('Please select avatar', 'Anna')
  await choose('Select Voice', 'Calm')
  await page.getByRole('spinbutton').fill('1')
  await page.getByPlaceholder('Enter voice content').fill('Thirty letters, three seconds.')
  await button('Start Video Generation').click()
  const speech = await until('the speech', async () => (await read(2))?.jobResult.SoundGenerate?.url)
  expect((await read(2)).status).toBe('running')
  await application.kill()
  await start()
  await openTab('VideoGenFlow')
  await card(2).getByText('Success').waitFor()
  const { url, urlSound } = (await read(2)).result
  expect(urlSound).toBe(speech)
  expect(describeMedia(url)).toBe('h264 180x320 + aac, 3 s')
})

test('speech that is finished can be heard, chosen and shown; an outside program gets the same', async () => {
  await openTab('soundGenerate')
  // What was chosen in the last seconds before the end may be lost.
  await choose('Select Voice', 'Calm')
  await page.getByPlaceholder('Input voice content').fill('Ten letters')
  await button('Start Synthesis').click()
  await card(3).getByText('Success').waitFor()
  await openTab('videoGen')
  await page.getByText('Voice Synthesis', { exact: true }).last().click()
  await button('Please select voice').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Select', exact: true }).click()
  await choose('Select Model', 'Studio')
  await choose('Please select avatar', 'Anna')
  await button('Start Video Generation').click()
  await card(4).getByText('Success').waitFor()
  const { modelConfig, result } = await read(4)
  expect([modelConfig.soundGenerateText, describeMedia(result.url)]).toEqual(['Ten letters', 'h264 180x320 + aac, 1 s'])

  const param = { video: clip('plain.mp4'), audio: clip('voice.wav') }
  const { taskId } = await application.post('server/call', { server: 'studio', function: 'videoGen', param })
  await card(taskId).getByText('Success').waitFor()
})

test.each([
  ['TextToImage', 'textToImage', {}],
  ['ImageToImage', 'imageToImage', { image: 'blue.png' }],
  ['TextToVideo', 'textToVideo', {}],
  ['ImageToVideo', 'imageToVideo', { images: ['blue.png', 'blue.png'] }],
])('%s shows what the model makes of a prompt', async (tool, name, given) => {
  const server = { serverName: 'studio', serverVersion: '1.0.0' }
  const modelConfig = withClips({ ...given, prompt: 'A harbour', [name]: server }, clip)
  const { id, title, result } = await endedTask(page, await submitTask(page, tool, { modelConfig }))
  expect([title, describeMedia(result.url)]).toEqual(['A harbour...', expect.stringContaining(' 320x180')])
  const media = card(id).locator(`[src="file://${result.url}"]`)
  await media.waitFor()
})
