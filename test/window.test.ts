/** Walks through the frame of the real application: navigation, language and theme, messages, closing. */
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { keys, openDisplay } from './display'

declare const __test: typeof import('../app/lib/testActions').TestActions

let application: Application
let page: Page

beforeAll(async () => {
  // Its user has edited the file, and expects to be asked.
  application = await startApplication({ config: { exitMode: 'ask' } })
  page = await application.page('index')
  await page.getByText('欢迎使用').waitFor()
})
afterAll(() => application?.stop())

test('language and theme change at once in every window, and hold after a reload', async () => {
  const file = join(application.userData, 'some.log')
  writeFileSync(file, 'first line\n')
  // Quick clicks open one window.
  await page.evaluate(log => Promise.all([1, 2, 3].map(() => $mapi.app.windowOpen('log', { log }))), file)
  const log = await application.page('log')
  await log.getByText('first line').waitFor()
  await log.getByText('自动滚动').waitFor()

  await page.getByRole('link', { name: '设置', exact: true }).click()
  await page.getByRole('combobox').press('Enter')
  await page.getByRole('option', { name: 'English' }).click()
  await page.getByText('Dark', { exact: true }).click()
  for (const window of [page, log]) await window.locator('html.dark[lang=en-US]').waitFor()
  await log.getByText('Auto Scroll').waitFor()

  await page.reload()
  await page.locator('html.dark[lang=en-US]').waitFor()
  await page.getByRole('heading', { name: 'Basic Settings' }).waitFor()
})

test('every entry of the navigation leads to a page that works', async () => {
  for (const entry of await page.locator('nav a').all()) {
    await entry.click()
    await page.locator('nav a[aria-current]', { hasText: await entry.innerText() }).waitFor()
    await expect.poll(() => page.evaluate(() => __test.listActions())).toContain('page.ready')
  }
  expect(await page.evaluate(() => __test.getErrors())).toEqual([])
})

test('what fails when the host tells the page something is noted and logged', async () => {
  await page.evaluate(() => {
    const channel = __page.createChannel(() => {
      throw new Error('no luck')
    })
    return $mapi.event.send('main', 'CHANNEL', { channel, data: {} })
  })
  await expect.poll(() => page.evaluate(() => __test.getErrors())).toEqual(['Uncaught Error: no luck'])
  await page.evaluate(() => __test.clearErrors())
})

test('a form that lacks something says so in the title bar, also when its button was just pressed with the other mouse button', async () => {
  await page.evaluate(() => __test.navigateTo('/tool?tab=VideoSpeed'))
  for (const button of ['right', 'left'] as const)
    await page.getByRole('button', { name: 'Submit Task' }).click({ button })
  const message = page.getByRole('alert')
  await message.waitFor()
  expect((await message.boundingBox())!.y).toBeLessThan(40)
})

test('no button for "back" leaves a page, and a Russian keyboard edits its text as others do', async () => {
  await page.evaluate(() => $mapi.app.windowClose('log')) // which has the keys
  await page.evaluate(() => __test.navigateTo('/video?tab=soundGenerate'))
  const display = await openDisplay(application.env)
  display.layout('ru')
  for (const button of ['press', 'release'] as const) display.mouse(720, 450, button, 8)
  display.press(keys.back)
  const field = page.getByPlaceholder('Input voice content')
  await field.fill('да')
  for (const key of [keys.a, keys.x, keys.v, keys.v]) display.press(keys.control, key)
  await expect.poll(() => field.inputValue()).toBe('дада')
  display.end()
})

test('closing the window asks first', async () => {
  const close = () => page.getByRole('button', { name: 'Close', exact: true }).first().click()
  const question = page.getByText('Confirm Exit?')
  await close()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'hidden' })

  await close()
  const ended = once(application.host, 'exit')
  const exit = page.getByRole('button', { name: 'Exit', exact: true })
  await exit.click().catch(() => {}) // the window goes before the click has been answered
  expect(await ended).toEqual([0, null])
})
