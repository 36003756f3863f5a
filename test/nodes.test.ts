/** Adds every kind of node to a workflow, sets it up, runs it and looks at what it shows, in the real application. */
import { join, resolve } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newDocument } from '../app/workflow/document'
import { draw } from '../app/workflow/fixture'
import { functionCallRegistry } from '../app/workflow/functions'
import { startApplication, until, type Application } from './application'
import { toolCases, withClips } from './cases'
import { goodKey, startChatServer } from './chat-server'
import { openClips } from './clips'
import { openEditor } from './editor'
import { startToolServer } from './tool-server'

declare const __test: typeof import('../app/lib/testActions').TestActions

const [chat, tools] = [await startChatServer(), await startToolServer()]
const { clip, folder, remove } = openClips()
let application: Application
let page: Page
let editor: ReturnType<typeof openEditor>

beforeAll(async () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
  application = await startApplication({ config: { lang: 'en-US' } })
  page = await application.page('index')
  editor = openEditor(page)
  await application.post('server/install', { path: resolve('test/packages/studio') })
  const model = { id: 'echo', name: 'Echo', enabled: true }
  await page.evaluate(([name, document]) => $mapi.storage.write(name, document), [
    'models',
    { providerData: { openai: { apiKey: goodKey, apiHost: chat.url, enabled: true, models: [model] } } },
  ] as const)
  await page.getByRole('link', { name: 'Workflow' }).first().click()
  await page.getByRole('button', { name: 'Create Workflow' }).first().click()
  await page.getByRole('button', { name: 'Add Node' }).waitFor()
})
afterAll(async () => {
  await application?.stop()
  for (const server of [chat, tools]) server.stop()
  remove()
})

async function fill(field: Locator, value: string | string[]) {
  for (const [index, text] of [value].flat().entries()) {
    if (Array.isArray(value)) await editor.button('Add', field).click()
    await field.getByRole('textbox').nth(index).fill(text)
  }
}

async function choose(select: string, option: string | RegExp, place = 0) {
  const box = page.getByRole('combobox', { name: select }).nth(place)
  await box.press('Enter')
  const list = page.locator(`#${await box.getAttribute('aria-controls')}`)
  await list.getByRole('option', { name: option }).click()
}

/** Runs a workflow of this one node. `setUp` works in the dialog for its settings, or where there is none, beside the node. */
async function run(kind: string, fields: Record<string, string | string[]>, setUp?: () => unknown) {
  // What a failure before has left open would fail all that follow.
  await page.keyboard.press('Escape')
  const empty = newDocument()
  empty.nodes[0].properties.title = 'Start'
  await page.evaluate(data => __test.callAction('Workflow.loadData', { data }), empty)
  const title = await editor.add(new RegExp(` ${kind} `), 500, 300)
  const dialog = page.getByRole('dialog')
  if (setUp && !(await editor.button('Settings').count())) await setUp()
  else if (setUp) {
    await editor.button('Settings').click()
    await setUp()
    const close = editor.button('Save', dialog).or(editor.button('Close this dialog', dialog))
    await close.last().click()
    await dialog.waitFor({ state: 'hidden' })
  }
  for (const [name, value] of Object.entries(fields)) await fill(page.locator(`[data-field="${name}"]`).first(), value)
  await editor.lead('Start', title)
  await page.evaluate(() => __test.callAction('Workflow.run'))
  const node = editor.node(title)
  await node
    .and(page.locator(':is([data-status=success], [data-status=error], [data-status=pause])'))
    .waitFor({ timeout: 60_000 })
  return { node, status: await node.locator('.node-status').getAttribute('aria-label') }
}

/** Where a form asks for models, one makes all. */
async function chooseModels() {
  const count = await page.getByRole('combobox', { name: 'Select Model' }).count()
  for (let place = 0; place < count; place++) await choose('Select Model', /Studio/, place)
}
const setUps: Record<string, () => unknown> = {
  Ffmpeg: () => choose('Command Template', 'Extract Audio'),
  // Between two steps of the field, which the browser would refuse.
  VideoMergeAudio: () => page.getByRole('spinbutton', { name: 'Fade In' }).fill('77'),
}

/** For functions whose tools have no rows. */
const usual = {
  prompt: 'A boat',
  text: 'One. Two.',
  srt: 'words.srt',
  image: 'blue.png',
  images: 'blue.png',
  video: 'beats.mp4',
}

const functions = functionCallRegistry.map(({ name, asks, describe }) => {
  const [ask] = toolCases.find(({ biz }) => biz === name)?.cases[0] ?? [usual]
  return { name, asks, ask, setUp: describe && (setUps[name] ?? chooseModels) }
})

test.each(functions)('$name works as a node', async ({ name, asks, ask, setUp }) => {
  const given = withClips(ask, clip)
  const fields = Object.entries(asks).flatMap(([field, asked]) => (given[asked] ? [[field, given[asked]]] : []))
  const { status, node } = await run(name, Object.fromEntries(fields), setUp)
  // Some ask the user for the parts that they are to change.
  expect(status).toMatch(/^(Succeeded|Paused)$/)
  await node.getByRole('button', { name: /View Task #\d+/ }).waitFor()
})

const label = (name: string) => page.getByRole('dialog').getByLabel(name, { exact: true })

/** The kind, what it is given, what is set in its dialog, what it shows of that, and what it hands on. */
const own: [string, Record<string, string>, (() => unknown) | undefined, string, string?][] = [
  [
    'IfElse',
    {},
    async () => {
      for (const place of [0, 1]) await page.getByPlaceholder('Enter a value').nth(place).fill('a')
    },
    'Equals',
  ],
  [
    'Variable',
    {},
    async () => {
      await page.getByPlaceholder('Name', { exact: true }).fill('a')
      await page.getByPlaceholder('Value', { exact: true }).fill('1')
    },
    'a = 1',
  ],
  [
    'FileCopy',
    { From: clip('blue.png'), To: join(folder, 'copy.png') },
    () => page.getByText('Replace a file').click(),
    'If the target exists: Replace it',
    'copy.png',
  ],
  [
    'FileMove',
    { From: clip('words.srt'), To: join(folder, 'moved.srt') },
    () => {},
    'If the target exists: Keep both',
    'moved.srt',
  ],
  ['FileList', { Path: folder }, undefined, folder, 'blue.png'],
  [
    'JsRunner',
    { Value: '{"a":1}' },
    () => label('JavaScript').fill('return { b: input.a + 1 }'),
    'return { b',
    '"b": 2',
  ],
  ['LLM', { Prompt: 'Hello' }, () => choose('Select Model', 'OpenAI / Echo'), 'Model: OpenAI - Echo', 'Hello'],
  [
    'McpToolsCall',
    { text: 'Hello' },
    async () => {
      await page.getByRole('textbox', { name: 'Address of the MCP Server' }).fill(tools.url)
      await choose('Tool', 'repeat')
    },
    'repeat',
    '"text":"Hello"',
  ],
  [
    'RandomValue',
    {},
    async () => {
      await editor.button('Add', page.getByRole('dialog')).click()
      await label('Text').fill('Luck')
    },
    'Luck',
    'Luck',
  ],
  ['RegexExtract', { Value: 'order 123' }, () => choose('Choose a preset', 'A number'), '(\\d+)', '123'],
]

test.each(own)('%s works', async (kind, fields, setUp, shown, made) => {
  const { node, status } = await run(kind, fields, setUp)
  expect(status).toMatch(/Succeeded|Copied|Moved|Chosen|Done|Files found/)
  await node.getByText(shown).first().waitFor()
  if (!made) return
  await node.locator('header').click()
  await page.locator('[data-result] pre, aside pre').getByText(made).first().waitFor()
})

test('a run that waits for a model goes on when the page is loaded anew', async () => {
  const { echo, silent } = chat.answers
  const count = chat.asked.length
  chat.answers.echo = silent
  const data = { model: 'openai|echo', format: 'text' }
  const ask = { type: 'LLM', data, inputFields: [{ type: 'text' as const, name: 'Prompt', value: 'Hello' }] }
  const { workflowLogId } = await application.post('workflow/run', { data: draw({ ask }, 'start ask') })
  await until('the question', () => chat.asked.length > count)
  chat.answers.echo = echo
  await page.reload()
  const { status } = await application.post('workflow/query', { workflowLogId })
  expect(status).toBe('success')
})
