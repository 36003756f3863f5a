/** Walks through the real application on a desk with two screens, where everything is twice as large. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { openDisplay } from './display'
import { severalScreens } from './screens'

let application: Application
let screens: Awaited<ReturnType<typeof severalScreens>>
let display: Awaited<ReturnType<typeof openDisplay>>
let page: Page

const geometries = async () => (await display.windows()).map(window => window.geometry)

/** A hand that arrives still moves a little, which a busy page notices where it has missed the way. */
const drag = (x: number, y: number, ...arrived: string[]) =>
  expect
    .poll(() => {
      display.mouse(x - 1, y)
      display.mouse(x, y)
      return geometries()
    })
    .toEqual(arrived)

beforeAll(async () => {
  screens = await severalScreens(2, '2560x1600', '2048x1200')
  display = await openDisplay(screens.env)
  display.mouse(1000, 1000)
  application = await startApplication({ screen: screens })
  page = await application.page('index')
})
afterAll(async () => {
  await application?.stop()
  display?.end()
})

test('windows open in the middle of the screen where the mouse is, as large as it has room for', async () => {
  await expect.poll(geometries).toEqual(['2400x1400+80+100'])
  display.mouse(3000, 1000)
  await page.evaluate(() => $mapi.app.windowOpen('feedback', {}))
  await expect.poll(geometries).toEqual(['2400x1400+80+100', '1400x1198+2884+0'])
  await page.evaluate(() => $mapi.app.windowClose('feedback'))
})

test('a window that is dragged to a smaller screen fits it, and comes back from one that is unplugged', async () => {
  display.mouse(1200, 120, 'press')
  await drag(3600, 120, '2400x1400+2480+100')
  display.mouse(3600, 120, 'release')
  const fitting = ['2046x1198+2560+0']
  await expect.poll(geometries).toEqual(fitting)
  for (const expected of [['2048x1200+2560+0'], fitting]) {
    await page.evaluate(() => $mapi.app.windowMax('main'))
    await expect.poll(geometries).toEqual(expected)
  }
  screens.unplug(1)
  await expect.poll(geometries).toEqual(['2400x1400+160+0'])
})

test('another scaling counts at once', async () => {
  screens.rescale(1)
  await page.waitForFunction('devicePixelRatio === 1')
  await expect.poll(geometries).toEqual(['2400x1400+160+0'])
  display.mouse(1200, 20, 'press')
  await drag(1220, 120, '2400x1400+180+100')
  display.mouse(1220, 120, 'release')
})
