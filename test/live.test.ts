/** Walks from an empty application to a live that is seen, and through what happens there. */
import { cpSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, until, type Application } from './application'
import { openClips } from './clips'
import { startSite } from './site'

declare const __test: typeof import('../app/lib/testActions').TestActions

const { clip, remove } = openClips()
const site = await startSite()
let application: Application
let page: Page

beforeAll(async () => {
  process.env.VELMORA_SITE = site.url
  application = await startApplication({ config: { lang: 'en-US' } })
  page = await application.page('index')
  await application.post('server/install', { path: resolve('test/packages/studio') })
  await page.getByRole('link', { name: 'Live', exact: true }).click()
})
afterAll(async () => {
  delete process.env.VELMORA_SITE
  await application?.stop()
  site.stop()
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
  const folder = join(application.userData, 'live')
  cpSync('test/packages/live', folder, { recursive: true })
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
  await page.getByText('Manage voices used in live streams').waitFor()
  await button('Add Voice').click()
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

/** Reads the comments that the page of the room has. */
const script = `
  __page.ipcSendToHost('data', 'status', { type: 'success', msg: 'Watching' })
  for (const { title, textContent } of document.querySelectorAll('li'))
    __page.ipcSendToHost('data', 'event', { type: 'Comment', data: { username: title, content: textContent } })`

test('what viewers write in the room is shown, kept and answered', async () => {
  Object.assign(site.answers, {
    '/api/server/live_monitor_script': () => ({ script }),
    // The platform leads to another server of its own.
    '/room': (_body: unknown, _request: unknown, response: any) =>
      void response.writeHead(302, { location: `${site.url.replace('127.0.0.1', 'localhost')}/inside` }).end(),
    '/later': () => 'Later',
    '/inside': () => '<ul><li title="Ann">Is the mackerel back?<li title="&lt;b&gt;Bob">&lt;i&gt;Hello</ul>',
  })
  await page.getByRole('textbox', { name: 'Monitor' }).fill(`${site.url}/room`)
  await button('Monitor').click()
  const room = await application.page('monitor')
  await room.getByText('( username:<b>Bob, content:<i>Hello )').waitFor()
  await page.getByText('<i>Hello').waitFor()
  // The platform has led on without loading a page.
  const shown = await application.pageOfWeb(`${site.url.replace('127.0.0.1', 'localhost')}/inside`)
  await shown.evaluate(() => history.pushState(null, '', '/later'))
  await room.getByRole('button', { name: 'Refresh' }).click()
  await shown.getByText('Later').waitFor()

  await openTab('event')
  const events = page.locator('[data-record]')
  await events.getByText('Is the mackerel back?').waitFor()
  expect(await events.count()).toBe(2)

  await openTab('liveTalk')
  await events.getByText('We are here from six').waitFor()
})

test('a piece of knowledge whose video is still being copied is not mixed with the next one', async () => {
  await openTab('knowledge')
  const act = (name: string, param: object) =>
    page.evaluate(([name, param]) => void __test.callAction(`LiveKnowledge.add.${name}`, param), [name, param] as const)
  await page.evaluate(() => {
    const { hubSave } = $mapi.file
    $mapi.file.hubSave = async (...given) => {
      await new Promise<void>(goOn => Object.assign(globalThis, { goOn }))
      return hubSave(...given)
    }
  })
  await act('show', { filter: { type: 'flowVideo' } })
  await act('fill', { title: 'Harbour', url: clip('new phone.mp4') })
  // The browser cannot decode it.
  await page.getByRole('dialog').locator('video[poster]').waitFor()
  await button('Save').click()
  await page.waitForFunction('globalThis.goOn')
  await button('Close this dialog').click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await page.locator('[data-record]').getByRole('button', { name: 'Edit' }).last().click()
  await page.getByRole('dialog').waitFor()
  await page.evaluate('goOn()')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  const records = await page.evaluate(() =>
    $mapi.db.select(`SELECT * FROM data_storage WHERE biz = 'LiveKnowledge' ORDER BY id`),
  )
  expect(records.map(({ title, content }) => [title, !!JSON.parse(content).url])).toEqual([
    ['Opening hours', false],
    ['Harbour', true],
  ])
})
