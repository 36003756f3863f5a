/** Walks through the real application as a desktop program: it greets, comes forward, refuses, and ends. */
import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { virtualScreen } from '../scripts/screen.mjs'
import { sessionBus } from '../shell/dbus'
import { startApplication, until, type Application } from './application'
import { keys, openDisplay } from './display'

const folder = mkdtempSync(join(tmpdir(), 'velmora-start-'))
const opened = join(folder, 'opened')
let application: Application
let screen: Awaited<ReturnType<typeof virtualScreen>>
let display: Awaited<ReturnType<typeof openDisplay>>
let bus: ChildProcess
let page: Page
/** The uppermost window when there was one for the first time. */
let first: string | undefined

const geometries = async () => (await display.windows()).map(window => window.geometry)
const large = '1440x900+0+0'
const normal = '1200x700+120+100'

beforeAll(async () => {
  // What the application asks of the system's browser is noted instead.
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${opened}\n[ "$1" != /gone ]\n`)
  chmodSync(join(folder, 'xdg-open'), 0o755)
  process.env.PATH = folder + delimiter + process.env.PATH
  bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], { stdio: ['ignore', 'pipe', 'ignore'] })
  process.env.DBUS_SESSION_BUS_ADDRESS = String(await once(bus.stdout!, 'data')).trim()

  screen = await virtualScreen()
  display = await openDisplay(screen.env)
  const env = { ...screen.env, VELMORA_VIRTUAL_DISPLAY: screen.env.DISPLAY }
  const starting = startApplication({ screen: { ...screen, env } })
  starting.catch(() => {}) // awaited below
  first = await until('a window', async () => (await geometries()).at(-1))
  application = await starting
  page = await application.page('index')
  page.on('dialog', () => {}) // whether the page may be left is the application's to say
  await until('the main window alone', async () => String(await geometries()) === normal)
})

// A failed walk may have left the window anywhere.
beforeEach(async () => {
  display.mouse(720, 450, 'release')
  const [seen] = await geometries()
  if (seen === normal) return
  if (seen === large) await page.evaluate(() => $mapi.app.windowMax('main'))
  else await page.evaluate(() => $mapi.app.windowSetSize('main', 1200, 700))
  await expect.poll(geometries).toEqual([normal])
  await page.waitForFunction('innerWidth === 1200')
})

afterAll(async () => {
  await application?.stop()
  display?.end()
  bus?.kill()
  rmSync(folder, { recursive: true, force: true })
})

test('the splash greets until the main window stands in its place', async () => {
  expect(first).toBe('600x350+420+275')
  expect(await geometries()).toEqual([normal])
  const [main] = await display.windows()
  expect(await display.iconWidth(main!)).toBe(64) // the browser's own has 16
})

test('the page reaches the host, and the host the page', async () => {
  const answers = await page.evaluate(async () => {
    // Pages of others have names of their own.
    __page.registerCallPage('double' as any, (resolve, _reject, number) => resolve(number * 2))
    return {
      folder: (await $mapi.app.appEnv()).userData,
      call: await $mapi.event.callPage('main', 'double', 21),
      missing: await velmoraLink.request('no:such', []).catch(String),
    }
  })
  expect(answers).toEqual({
    folder: application.userData,
    call: { code: 0, msg: 'ok', data: 42 },
    missing: `Error: No handler registered for 'no:such'`,
  })
})

test('no key and no link makes a browser of the window', async () => {
  const windows = await display.windows()
  const { control, shift, n, t } = keys
  for (const pressed of [
    [control, n],
    [control, t],
    [shift, keys.escape],
    [control, shift, keys.delete],
  ])
    display.press(...pressed)
  await page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', `<a id="link" href="https://a.invalid/">Link</a>`)
    Object.assign(document.getElementById('link')!.style, { position: 'fixed', top: '300px', left: '300px', zIndex: 9 })
  })
  await page.click('#link')
  await page.click('#link', { button: 'middle' })
  await page.evaluate(() => void window.open('https://b.invalid/'))
  await expect
    .poll(() => existsSync(opened) && readFileSync(opened, 'utf8'))
    .toBe('https://a.invalid/\nhttps://b.invalid/\n')
  expect(page.url()).toMatch(/index\.html/)
  expect(await display.windows()).toEqual(windows)
})

test('what cannot be opened is told', async () => {
  await page.evaluate(() => $mapi.app.openPath('/gone'))
  const message = (await application.page('toast')).getByText('/gone')
  await message.waitFor()
  await message.click().catch(() => {}) // the window may go first
  await expect.poll(geometries).toEqual([normal])
})

test('a dialog begins where the last one of its kind has ended', async () => {
  // It takes the name that it is given, and tells what that was.
  const dialog = `#!/bin/sh\necho ${folder}/$(echo "$@" | grep -o 'filename=.*' | tr / _)\n`
  writeFileSync(join(folder, 'zenity'), dialog, { mode: 0o755 })
  const save = () => page.evaluate(() => $mapi.file.openSave({ defaultPath: 'a.wav' }))
  for (const begin of [homedir(), folder])
    expect(await save()).toBe(`${folder}/filename=${begin.replaceAll('/', '_')}_a.wav`)
})

test('the mouse resizes the window by its edge, and drags a maximised one off in its normal size', async () => {
  display.mouse(1319, 799, 'press')
  display.mouse(1399, 849)
  await expect.poll(geometries).toEqual(['1280x750+120+100'])
  display.mouse(800, 500, 'release') // smaller than it may become
  await expect.poll(geometries).toEqual([normal])

  await page.evaluate(() => $mapi.app.windowMax('main'))
  await expect.poll(geometries).toEqual([large])
  await page.waitForFunction('innerWidth === 1440')
  display.mouse(720, 10, 'press')
  display.mouse(720, 110)
  await expect.poll(geometries).toEqual([normal])
  display.mouse(720, 110, 'release')
})

test('a second start brings the hidden window back as it was', async () => {
  await page.evaluate(() => $mapi.app.windowMax('main'))
  await expect.poll(geometries).toEqual([large])
  await page.evaluate(() => $mapi.app.windowHide('main'))
  await expect.poll(geometries).toEqual([])
  for (const program of ['scripts/start.mjs', 'dist-host/main.js']) {
    // Without any program nothing can be installed or built, which would take away the files that are in use.
    const second = spawnSync(process.execPath, [program], { env: { ...application.env, PATH: '' } })
    expect(second.status).toBe(0)
    // Whoever sits at another display than this one would see nothing.
    expect(String(second.stdout)).toContain(`kill ${application.host.pid}`)
  }
  await expect.poll(geometries).toEqual([large])
  await page.evaluate(() => $mapi.app.windowMax('main'))
  await expect.poll(geometries).toEqual([normal])
})

test('the tray, also one that comes later, shows the window', async () => {
  await page.evaluate(() => $mapi.app.windowHide('main'))
  const desktop = await sessionBus()
  const name = 'org.kde.StatusNotifierWatcher'
  const item = new Promise<string>(resolve =>
    desktop.offer(
      '/StatusNotifierWatcher',
      { name, methods: { RegisterStatusNotifierItem: ['s', ''] }, properties: {} },
      { RegisterStatusNotifierItem: resolve },
    ),
  )
  const dbus = 'org.freedesktop.DBus'
  await desktop.call({
    destination: dbus,
    path: '/org/freedesktop/DBus',
    interface: dbus,
    member: 'RequestName',
    signature: 'su',
    body: [name, 0],
  })
  const menu = { destination: await item, path: '/Menu', interface: 'com.canonical.dbusmenu' }
  const entries = await desktop.call({ ...menu, member: 'GetGroupProperties', signature: 'aias', body: [[], []] })
  expect(JSON.stringify(entries[0])).toContain('显示主窗口')
  await desktop.call({ ...menu, member: 'Event', signature: 'isvu', body: [1, 'clicked', ['s', ''], 0] })
  await expect.poll(geometries).toEqual([normal])
})

test('while model servers run the window stays, and then closes with the application', async () => {
  const closeWindow = async () => display.close((await display.windows())[0]!)
  await page.evaluate(() => $mapi.server.runningServerCount(2))
  await closeWindow()
  await until('the message', async () => (await geometries()).length === 2)
  await page.evaluate(() => $mapi.server.runningServerCount(0))
  await closeWindow()
  await until('the application to end', () => application.host.exitCode !== null)
  expect(application.host.exitCode).toBe(0)
})
