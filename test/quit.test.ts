/** Walks through every way of ending the real application while a model works. */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { virtualScreen } from '../scripts/screen.mjs'
import { startApplication, until, type Application } from './application'
import { openDisplay } from './display'

/** Works until the file "go" stands beside it, takes its time to end, and has a helper in a session of its own. */
const program = `import { spawn } from 'node:child_process'
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
const { id } = JSON.parse(readFileSync(process.env.VELMORA_SERVER_PLACEHOLDER_CONFIG, 'utf8'))
const helper = spawn('sleep', ['600'], { detached: true, stdio: 'ignore' })
appendFileSync('runs', id + ' ' + helper.pid + '\\n')
process.on('SIGINT', () => setTimeout(() => process.exit(1), 1000))
while (!existsSync('go')) await new Promise(resolve => setTimeout(resolve, 20))
console.log(\`VelmoraRunResult[\${id}][\${btoa(JSON.stringify({ url: import.meta.filename }))}]\`)
helper.kill()
`

const userData = mkdtempSync(join(tmpdir(), 'velmora-quit-'))
const folder = join(userData, 'slow')
let application: Application
afterAll(() => application?.stop())

const runs = () => readFileSync(join(folder, 'runs'), 'utf8').trim().split('\n').filter(Boolean)

const ways: Record<string, (application: Application) => Promise<unknown>> = {
  async 'its own button'(application) {
    const page = await application.page('index')
    await page.evaluate(() => void $mapi.app.quit()).catch(() => {}) // the page goes before it can answer
  },
  async 'the window manager'(application) {
    const display = await openDisplay(application.env)
    await display.close((await display.windows())[0]!)
    display.end()
  },
  'a signal': async application => application.host.kill('SIGTERM'),
}

test('a task goes on after every quit, in its turn, and the next start waits for the end of the last', async () => {
  mkdirSync(folder)
  writeFileSync(join(folder, 'speak.mjs'), program)
  writeFileSync(join(folder, 'runs'), '')
  const ziruVizuva = { entry: 'node', entryArgs: ['speak.mjs'] }
  const config = { name: 'slow', version: '1', entry: '__ZiruVizuva__', functions: ['soundTts'], ziruVizuva }
  writeFileSync(join(folder, 'config.json'), JSON.stringify(config))

  const screen = await virtualScreen()
  const start = () => startApplication({ userData, screen: { ...screen, end() {} } })
  application = await start()
  await application.post('server/install', { path: folder })
  for (const text of ['one', 'two'])
    await application.post('server/call', { server: 'slow', function: 'soundTts', param: { text } })

  for (const [name, quit] of Object.entries(ways)) {
    const count = Object.keys(ways).indexOf(name) + 1
    await until(`the model to work before ${name}`, () => runs().length === count)
    const ended = once(application.host, 'exit')
    await quit(application)
    application = await start()
    expect(await ended).toEqual([name === 'a signal' ? 143 : 0, null])
    const helper = Number(runs()[count - 1].split(' ')[1])
    expect(() => process.kill(helper, 0)).toThrow('ESRCH')
  }
  const tasks = runs().map(run => run.split(' ')[0])
  expect(tasks).toEqual(tasks.map(() => tasks[0]))
  writeFileSync(join(folder, 'go'), '')
  for (const taskId of [1, 2])
    expect(await application.post('server/query', { taskId })).toMatchObject({ status: 'success' })
  screen.end()
})
