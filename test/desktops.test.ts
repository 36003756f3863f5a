/** Walks through the real application on a desk with two screens, where everything is twice as large. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { openDisplay } from './display'
import { severalScreens } from './screens'

let application: Application
let display: Awaited<ReturnType<typeof openDisplay>>

const geometries = async () => (await display.windows()).map(window => window.geometry)

beforeAll(async () => {
  const screens = await severalScreens('2560x1600', '2048x1200')
  const env = { ...screens.env, GDK_SCALE: '2' }
  display = await openDisplay(env)
  application = await startApplication({ screen: { ...screens, env } })
})
afterAll(async () => {
  await application?.stop()
  display?.end()
})

test('the main window opens in the middle of the first screen', async () => {
  await expect.poll(geometries).toEqual(['2400x1400+80+100'])
})
