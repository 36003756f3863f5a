/**
 * `npm run look '/tool?tab=Ffmpeg'` writes pictures of a page in both languages and both themes, `npm run look setup` of a
 * stand-alone window. What that is opened with stands behind its name: `'log?log=/var/log/dpkg.log'`. A data folder as
 * second argument is copied; without one the application is as new.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { load } from './load.mjs'
import { prepare, root } from './prepare.mjs'

await prepare({ build: true, tests: true })
const { startApplication } = await load('test/application.ts')
const [address = '/', data] = process.argv.slice(2)
const userData = mkdtempSync(join(tmpdir(), 'velmora-look-'))
if (data && existsSync(data)) cpSync(data, userData, { recursive: true, filter: path => !path.endsWith('/browser') })

const folder = join(root, 'pictures')
mkdirSync(folder, { recursive: true })
const application = await startApplication({ userData })
const main = await application.page('index')
await main.waitForFunction('globalThis.__test')

async function openRoute() {
  await main.evaluate(route => __test.navigateTo(route), address)
  return main
}

async function openWindow() {
  const [name, query] = address.split('?')
  await main.evaluate(name => $mapi.app.windowClose(name), name)
  await main.evaluate(
    ([name, option]) => $mapi.app.windowOpen(name, option),
    [name, Object.fromEntries(new URLSearchParams(query))],
  )
  return application.page(name)
}

try {
  for (const lang of ['en-US', 'zh-CN'])
    for (const darkMode of ['light', 'dark']) {
      await main.evaluate(
        async settings => {
          for (const [key, value] of Object.entries(settings)) await $mapi.config.set(key, value)
        },
        { lang, darkMode },
      )
      const page = await (address.startsWith('/') ? openRoute() : openWindow())
      await page.waitForTimeout(500) // for what fades in
      const name = `${address.replace(/\W+/g, '-').replace(/^-|-$/g, '') || 'home'}-${lang}-${darkMode}.png`
      await page.screenshot({ path: join(folder, name) })
      console.log(join('pictures', name))
    }
} finally {
  await application.stop()
}
