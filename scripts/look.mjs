/**
 * `npm run look /tool?tab=Ffmpeg [data folder]` writes pictures of a page in both languages and both themes, as it looks
 * with an empty data folder or with a copy of the named one.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { load } from './load.mjs'
import { prepare, root } from './prepare.mjs'

await prepare({ build: true, tests: true })
const { startApplication } = await load('test/application.ts')
const [route = '/', data] = process.argv.slice(2)
const userData = mkdtempSync(join(tmpdir(), 'velmora-look-'))
if (data && existsSync(data)) cpSync(data, userData, { recursive: true, filter: path => !path.endsWith('/browser') })

const folder = join(root, 'pictures')
mkdirSync(folder, { recursive: true })
const application = await startApplication({ userData })
const page = await application.page('index')
await page.waitForFunction('globalThis.__test')
for (const lang of ['en-US', 'zh-CN'])
  for (const darkMode of ['light', 'dark']) {
    await page.evaluate(
      async settings => {
        for (const [key, value] of Object.entries(settings)) await $mapi.config.set(key, value)
      },
      { lang, darkMode },
    )
    await page.evaluate(route => __test.navigateTo(route), route)
    await page.waitForTimeout(500) // for what fades in
    const name = `${route.replace(/\W+/g, '-').replace(/^-|-$/g, '') || 'home'}-${lang}-${darkMode}.png`
    await page.screenshot({ path: join(folder, name) })
    console.log(join('pictures', name))
  }
await application.stop()
