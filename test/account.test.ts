/** Walks through the account in the cloud: its window, its page of the web, and what the application learns there. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addAccount } from './account'
import { startApplication, until, type Application } from './application'
import { keys, openDisplay } from './display'
import { startSite } from './site'

const site = await startSite()
const { statuses } = addAccount(site)
let application: Application
let main: Page
/** The page of the web in the account's window. */
let view: Page

beforeAll(async () => {
  process.env.VELMORA_SITE = site.url
  // No window of the site's own stands in the way.
  application = await startApplication({ config: { guideWatched: true } })
  main = await application.page('index')
  await main.getByRole('button', { name: '未登录' }).click()
  view = await application.pageOfWeb(`${site.url}/app_manager/user`)
})
afterAll(async () => {
  delete process.env.VELMORA_SITE
  await application?.stop()
  site.stop()
})

const account = () => main.evaluate(() => $mapi.user.get())

test('mouse and keys reach the page within our window', async () => {
  const display = await openDisplay(application.env)
  const field = view.getByLabel('Name')
  // The splash may still lie above the window, and the view may not have its place yet.
  await until('the focus', async () => {
    const { x, y } = await view.evaluate(() => ({ x: screenX, y: screenY }))
    const box = (await field.boundingBox())!
    for (const button of ['press', 'release'] as const) display.mouse(x + box.x + 5, y + box.y + 5, button)
    return field.evaluate(element => document.hasFocus() && element === document.activeElement)
  })
  for (const key of [keys.n, keys.t]) display.press(key)
  await expect.poll(() => field.inputValue()).toBe('nt')
  display.end()
})

test('the page sees the operations that it is offered and no other way to us', async () => {
  const seen = await view.evaluate(() => {
    const { $mapi, __page } = globalThis as any
    return [$mapi, __page, 'velmoraSay' in globalThis, 'velmoraLink' in globalThis].map(one =>
      typeof one === 'object' ? Object.values(one).flatMap(group => Object.keys(group as object)) : one,
    )
  })
  expect(seen).toEqual([['setRenderAppEnv', 'openWebUrl'], [], false, false])
})

test('who signs in there is known here and kept; signing out forgets the token', async () => {
  await view.getByRole('button', { name: 'Sign in' }).click()
  await main.getByRole('button', { name: 'Ada' }).waitFor()
  expect(await account()).toMatchObject({ apiToken: 'secret', user: { id: 7 } })
  const data = join(application.userData, 'data')
  await expect.poll(() => existsSync(join(data, 'secrets'))).toBe(true)
  expect(existsSync(join(data, 'storage', 'user.json'))).toBe(false)

  await view.getByRole('button', { name: 'Top up' }).click()
  const payment = await application.page('payment')
  await payment.getByText('¥ 42').waitFor()
  await payment.getByText('秒内支付').waitFor()
  statuses.push('lost', 'Payed')
  await payment.getByText('已支付').waitFor()
  await payment.waitForEvent('close')

  await view.getByRole('link', { name: 'Sign out' }).click()
  await main.getByRole('button', { name: '未登录' }).waitFor()
  expect(await account()).toMatchObject({ apiToken: '', user: { id: null } })
  for (const folder of ['logs', 'storage'])
    for (const name of readdirSync(join(data, folder)))
      expect([name, readFileSync(join(data, folder, name), 'utf8')]).not.toContainEqual(
        expect.stringContaining('secret'),
      )
})
