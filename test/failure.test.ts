/** The real application where it cannot work, which it says, and where a part of it is killed. */
import Database from 'better-sqlite3'
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Dialog } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { translate } from '../app/lang'
import { draw } from '../app/workflow/fixture'
import { startApplication, until, type Application } from './application'
import { openClips } from './clips'
import { openDisplay } from './display'
import { readTask } from './tasks'

const { clip, remove } = openClips()
const folder = mkdtempSync(join(tmpdir(), 'velmora-failure-'))
/** Ends all processes of the application's browser that are of one kind, as the system does where memory is short. */
const kill = (kind: string, { userData }: Application) => spawnSync('pkill', ['-KILL', '-f', `${kind}.*${userData}`])
afterAll(() => {
  remove()
  rmSync(folder, { recursive: true, force: true })
})

test('a database that cannot be read is named and left as it is', async () => {
  const database = join(folder, 'data', 'database.db')
  mkdirSync(join(folder, 'data'))
  writeFileSync(database, 'no database'.repeat(1000))
  const application = await startApplication({ userData: folder })
  const message = await application.page('toast')
  await message.getByText(database).waitFor()
  const ended = once(application.host, 'exit')
  await message
    .getByText(database)
    .click()
    .catch(() => {}) // the window may go first
  expect(await ended).toEqual([1, null])
  expect(application.output()).toContain(database)
  expect(readFileSync(database, 'utf8')).toBe('no database'.repeat(1000))
})

/** As large as SQLite lets it become, it takes no more than on a full disk. Hardly any of it is really on the disk. */
function makeFullDatabase(path: string) {
  const pageSize = 512
  const mostPages = 0xfffffffe
  const database = new Database(path)
  database.exec(`PRAGMA page_size = ${pageSize}; CREATE TABLE full (id)`)
  database.close()
  const header = readFileSync(path)
  header.writeUInt32BE(mostPages, 28)
  writeFileSync(path, header)
  truncateSync(path, mostPages * pageSize)
}

test.each([
  { has: 'no room to grow', name: 'database.db', make: makeFullDatabase, reason: 'error.diskFull' },
  {
    has: 'no room for a document beside it',
    name: 'storage/soundClonePrompt.json.tmp',
    make: (path: string) => symlinkSync('/dev/full', path),
    reason: 'error.diskFull',
  },
  {
    has: 'no right to be opened',
    name: 'database.db',
    make: (path: string) => mkdirSync(path),
    reason: 'error.fileNotAllowed',
  },
] as const)('nobody is advised to move a database away that has $has', async ({ name, make, reason }) => {
  const userData = mkdtempSync(join(folder, 'sound-'))
  const data = join(userData, 'data')
  mkdirSync(join(data, 'storage'), { recursive: true })
  make(join(data, name))
  const application = await startApplication({ userData })
  const told = translate(reason, { path: join(data, 'database.db') })
  await until('the reason', () => application.output().includes(told))
  await application.stop()
})

test('a folder that cannot hold the data is named', async () => {
  const userData = join(folder, 'full')
  mkdirSync(userData)
  writeFileSync(join(userData, 'data'), 'a file')
  await expect(startApplication({ userData })).rejects.toThrow(`cannot keep its data in ${userData}`)
  // The system answers as for a drive in the network that is away.
  await expect(startApplication({ userData: '/proc/away' })).rejects.toThrow('cannot keep its data in /proc/away')
})

test('when the browser dies, the application ends as a failure', async () => {
  const application = await startApplication()
  await application.page('index')
  const ended = once(application.host, 'exit')
  const devTools = await application.browser.newBrowserCDPSession()
  await devTools.send('Browser.crash').catch(() => {})
  expect(await ended).toEqual([1, null])
  expect(application.output()).toContain('The browser or its display has ended')
})

test('when the browser loses its connections, the page begins anew', async () => {
  const application = await startApplication()
  const page = await application.page('index')
  await page.getByText('欢迎使用').waitFor()
  const loaded = page.waitForEvent('load')
  kill('NetworkService', application)
  await loaded
  expect(await page.evaluate(() => $mapi.file.exists('/'))).toBe(true)
  await application.stop()
})

test('a host that is killed takes the browser along, and starts again', async () => {
  const killed = await startApplication()
  const [port] = readFileSync(join(killed.userData, 'browser', 'DevToolsActivePort'), 'utf8').split('\n')
  await killed.kill()
  const version = () => fetch(`http://127.0.0.1:${port}/json/version`)
  await until('the browser to end', () =>
    version()
      .catch(() => 'ended')
      .then(answer => answer === 'ended'),
  )
  const again = await startApplication({ userData: killed.userData })
  await (await again.page('index')).getByText('欢迎使用').waitFor()
  await again.stop()
})

test('a page that crashes is loaded again, but not for ever', async () => {
  const application = await startApplication()
  const page = await application.page('index')
  const ended = once(application.host, 'exit')
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Page.enable')
  for (let times = 0; times < 3; times++) {
    const loaded = new Promise(resolve => devTools.once('Page.loadEventFired', resolve))
    devTools.send('Page.crash').catch(() => {})
    if (times < 2) await loaded
  }
  const message = (await application.page('toast')).getByText('crashes')
  await message.click().catch(() => {}) // the window may go first
  expect(await ended).toEqual([1, null])
})

test('a task goes on when all pages are ended at once, a hidden window stays hidden, and a toast keeps its text', async () => {
  const application = await startApplication()
  const display = await openDisplay(application.env)
  const seen = async () => (await display.windows()).map(window => window.geometry)
  const page = await application.page('index')
  const modelConfig = { video: clip('long.mp4') }
  const { taskId } = await application.post('tools/submit', { biz: 'VideoSpeed', modelConfig })
  await until('the task to run', async () => (await readTask(page, taskId)).status === 'running')
  await expect.poll(seen).toEqual(['1200x700+120+100'])
  await page.evaluate(() => $mapi.app.windowHide('main'))
  await expect.poll(seen).toEqual([])
  await page.evaluate(() => void $mapi.app.toast('Still here', { duration: 600_000 }))
  const toast = await application.page('toast')
  await toast.getByText('Still here').waitFor()
  const devTools = await toast.context().newCDPSession(toast)
  await expect.poll(seen).toHaveLength(1)
  kill('type=renderer', application)
  expect(await application.post('server/query', { taskId })).toMatchObject({ status: 'success' })
  expect(await seen()).toHaveLength(1)
  const { result } = await devTools.send('Runtime.evaluate', { expression: 'document.body.innerText' })
  expect(result.value).toContain('Still here')
  display.end()
  await application.stop()
})

test('tasks that crash the page fail one by one, and all others are done', async () => {
  const application = await startApplication()
  const page = await application.page('index')
  const devTools = await page.context().newCDPSession(page)
  // Work on a green film crashes the page.
  const source = `{ const { send } = WebSocket.prototype
    WebSocket.prototype.send = function (text) {
      if (/"ffmpeg".*green/.test(text)) console.log('crash')
      else send.call(this, text)
    } }`
  devTools.on('Runtime.consoleAPICalled', ({ args }) => {
    if (args[0]?.value === 'crash') devTools.send('Page.crash').catch(() => {})
  })
  await devTools.send('Runtime.enable')
  await devTools.send('Page.enable')
  await devTools.send('Page.addScriptToEvaluateOnNewDocument', { source })
  await devTools.send('Runtime.evaluate', { expression: source })

  const films = ['green.mp4', 'plain.mp4', 'green.mp4', 'plain.mp4'].map(clip)
  const ends = films.map(async video => {
    const { taskId } = await application.post('tools/submit', { biz: 'VideoSpeed', modelConfig: { video } })
    return until('the end of the task', async () => {
      const { status, error } = await application.post('server/query', { taskId })
      return status !== 'pending' && (error ?? status)
    })
  })
  const reason = translate('error.pageCrashed')
  expect(await Promise.all(ends)).toEqual([reason, 'success', reason, 'success'])
  await application.stop()
})

test('a script without an end stops its run and nothing else; a page that asks its user something is left alone', async () => {
  const application = await startApplication()
  const page = await application.page('index')
  await page.evaluate(() => $mapi.app.windowOpen('log', { log: '' }))
  const asking = await application.page('log')
  const asked = new Promise<Dialog>(resolve => asking.once('dialog', resolve))
  await asking.evaluate(() => void setTimeout(() => Object.assign(globalThis, { answer: confirm() })))
  await asked

  // It blocks the page when it has been waited for already.
  const code = 'async function () { await new Promise(resolve => setTimeout(resolve, 50)); for (;;); }'
  const data = draw({ endless: { type: 'IfElse', data: { type: 'code', code } } }, 'start endless')
  const { workflowLogId } = await application.post('workflow/run', { data })
  const run = () => application.post('workflow/query', { workflowLogId })
  const answer = await until('the end of the run', async () => {
    const found = await run()
    return found.status !== 'pending' && found
  })
  expect(answer).toMatchObject({ status: 'error', statusMsg: '节点 endless 的脚本没有返回，运行已停止' })
  await (await asked).accept()
  expect(await asking.evaluate('answer')).toBe(true)
  await application.stop()
})
