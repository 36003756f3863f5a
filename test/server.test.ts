/** Walks through the page for model servers in the real application. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { startRemote } from './remote'

declare const __test: typeof import('../app/lib/testActions').TestActions

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({ config: { lang: 'en-US' } })
  page = await application.page('index')
  await page.getByRole('link', { name: 'AI Models' }).click()
  await page.getByText('No models yet').waitFor()
})
afterAll(() => application?.stop())

/** As the user does, with the system's file dialog left out. */
async function addPackage(folder: string) {
  await page.getByRole('button', { name: 'Add Local Model' }).click()
  const configPath = join(import.meta.dirname, '..', folder, 'config.json')
  await page.evaluate(param => __test.callAction('Server.addLocal.fill', param), { configPath })
  await page.getByRole('button', { name: 'Confirm Submit' }).click()
}

const card = (key: string) => page.locator(`[data-server="${key}"]`)
const button = (key: string, name: string) => card(key).getByRole('button', { name })

/** Speaks a text as an outside program would ask for it. */
async function speak(server: string, text: string) {
  const { taskId } = await application.post('server/call', { server, function: 'soundTts', param: { text } })
  return application.post('server/query', { taskId })
}

test('a package is added by its folder, works, tells what it does, is set up and removed', async () => {
  const key = 'espeak|1.0.0'
  await addPackage('examples/espeak')
  await card(key).getByText('Auto Start').waitFor()

  expect(await speak(key, 'Good morning')).toMatchObject({ status: 'success' })
  await button(key, 'Log').click()
  await page.getByRole('dialog').getByText('VelmoraRunResult').waitFor()
  await page.keyboard.press('Escape')

  await button(key, 'Settings').click()
  await page.getByRole('spinbutton').fill('50')
  await page.getByRole('button', { name: 'Confirm' }).click()
  await page.getByText('Setting Success').waitFor()
  await button(key, 'Settings').click()
  expect(await page.getByRole('spinbutton').inputValue()).toBe('50')
  await page.keyboard.press('Escape')

  await button(key, 'More').click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await page.getByText('No models yet').waitFor()
})

/** The innermost process that runs the program, below a process. */
function findProgram(program: string, below: number): number {
  const [child] = spawnSync('pgrep', ['-P', String(below), '-f', program], { encoding: 'utf8' }).stdout.split('\n')
  return child ? findProgram(program, Number(child)) : below
}

test('a server whose program is killed is shown as failed, and its log can be read', async () => {
  const key = 'resident|1.0.0'
  await addPackage('test/packages/resident')
  await button(key, 'Start Service').press('Enter')
  await card(key).getByText('Running').waitFor()

  const program = findProgram('program.mjs', application.host.pid!)
  expect(program).not.toBe(application.host.pid)
  process.kill(program, 'SIGKILL')
  await card(key).getByText('Error').waitFor()
  for (const reload of [async () => {}, () => page.reload()]) {
    await reload()
    await button(key, 'Log').click()
    await page.getByRole('dialog').getByText('ready').waitFor()
    await page.keyboard.press('Escape')
  }
})

test('a server for node workflows starts with its first task; a workflow opens in its own pages', async () => {
  await addPackage('test/packages/nodes')
  await card('nodes|1.0.0').getByText('Auto Start').waitFor()
  expect(await speak('nodes', 'Good morning')).toMatchObject({ error: expect.stringContaining('workflow') })
  await button('nodes|1.0.0', 'View ComfyUI').click()
  await page.getByRole('row', { name: 'Free' }).getByRole('button', { name: 'Edit' }).click()
  const view = await application.pageOfWeb('http:')
  await view.getByRole('heading', { name: 'Nodes' }).waitFor()
  expect(await view.evaluate(() => JSON.stringify(localStorage))).toContain('workflows/free.json')
  await view.close()
  await page.keyboard.press('Escape')
})

test('two servers on other machines are added by their addresses and work side by side', async () => {
  const racks = await Promise.all(['first', 'second'].map(name => startRemote({ name, title: `The ${name} rack` })))
  const check = async (url: string) => {
    await page.getByRole('button', { name: 'Other Models' }).first().click()
    await page.getByRole('menuitem', { name: 'Remote Model' }).click()
    await page.getByLabel('Remote URL').fill(`${url}/config`)
    await page.keyboard.press('Enter')
  }
  const silent = await startRemote()
  silent.answers.config = () => undefined
  await check(silent.url)
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  for (const { url } of racks) {
    await check(url)
    await page.getByRole('dialog').getByText('rack').waitFor()
    await page.keyboard.press('Enter')
  }
  await card('second|1.0.0').getByText('Auto Start').waitFor()

  const answers = await Promise.all(['first', 'second'].map(name => speak(name, 'Good morning')))
  expect(answers.map(({ status }) => status)).toEqual(['success', 'success'])
  expect(racks.map(({ task }) => task().modelConfig.text)).toEqual(['Good morning', 'Good morning'])
  for (const rack of [silent, ...racks]) rack.stop()
  expect(await speak('first', 'Good evening')).toMatchObject({ error: expect.stringContaining('does not answer') })
})
