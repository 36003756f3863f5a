/** Walks from the key of a language model to the text that it writes, in the real application. */
import { execFileSync } from 'node:child_process'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { goodKey, startChatServer } from './chat-server'

const chat = await startChatServer()
let application: Application
let page: Page

beforeAll(async () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
  application = await startApplication({ config: { lang: 'en-US' } })
  page = await application.page('index')
})
afterAll(async () => {
  await application?.stop()
  chat.stop()
})

const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
const button = (name: string, within: Page | Locator = page) => within.getByRole('button', { name, exact: true })

async function addModel(id: string) {
  await button('Add', dialog('LLM Settings')).last().click()
  await page.getByPlaceholder('Required').fill(id)
  await button('Confirm', dialog('Add Model')).click()
}

test('a provider is found, gets its address and key, and answers the test', async () => {
  await page.getByRole('link', { name: 'AI Models' }).click()
  await button('LLM Settings').click()
  const settings = dialog('LLM Settings')
  await settings.getByPlaceholder('Search Model Platform').fill('OLLA')
  await button('Ollama', settings).click()
  await settings.getByText('http://127.0.0.1:11434/v1/chat/completions').waitFor()
  await settings.getByLabel('API URL').fill(`${chat.url}/v1`)
  await settings.getByText('None of its models is switched on').waitFor()
  for (const id of ['echo', 'silent', 'blank']) await addModel(id)

  for (const [key, told] of [
    ['sk-wrong-0123456789', 'Incorrect API key provided: ***'],
    [goodKey, 'Test Success'],
  ]) {
    await settings.getByLabel('API Key').pressSequentially(key)
    await settings.getByText('Check', { exact: true }).click()
    await button('Test').click()
    await page.getByText(told).waitFor()
    await button('Close', dialog('Please select model to check')).click()
    if (key !== goodKey) await settings.getByLabel('API Key').fill('')
  }
  await settings.getByText('This provider is switched off').waitFor()
  await settings.getByText('Use this provider').click()
  await button('Close this dialog', settings).click()
})

test('a model writes into the form; without an answer the text of the user stays', async () => {
  await page.getByRole('link', { name: 'Digital Human', exact: true }).click()
  const text = page.getByPlaceholder('Input voice content')
  await text.fill('My own words')
  await button('Copywriting Generation').click()
  const agent = dialog('Copywriting Generation')
  await agent.getByPlaceholder('Topic').fill('<b>Spring</b>')

  const ask = async (model: string) => {
    await page.getByRole('combobox', { name: 'Select Model' }).press('Enter')
    await page.getByRole('option', { name: model }).click()
    await button('Generate', agent).click()
  }
  await ask('blank')
  await page.getByText('Response data is empty').waitFor()
  await ask('silent')
  await expect.poll(() => chat.asked.at(-1)?.body.model).toBe('silent')
  await button('Close this dialog', agent).click()
  expect(await text.inputValue()).toBe('My own words')

  await button('Copywriting Generation').click()
  await ask('echo')
  await agent.waitFor({ state: 'hidden' })
  expect(await text.inputValue()).toMatch(/<b>Spring<\/b>[^]* 100 /)
})

test('the key is nowhere to be read', async () => {
  const found = execFileSync('sh', ['-c', `grep -rlF ${goodKey} "$0" || true`, application.userData])
  expect(String(found)).toBe('')
  expect(application.output()).not.toContain(goodKey)
})
