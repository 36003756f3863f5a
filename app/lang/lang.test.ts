import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ask } from '../../host/channels'
import { config } from '../../host/config'
import { appEnv } from '../../host/env'
import { mainTranslate, readyAsync } from '../../host/lang'
import { findText, type TextRows } from '../../texts/find'
import { ownTexts } from '../../texts/own'
import { pageTexts } from '../../texts/pages'
import { sharedTexts } from '../../texts/shared'
import { workflowTexts } from '../../texts/workflow'

test('every text stands once, in both languages, with the same placeholders', () => {
  const catalogue = { ...sharedTexts, ...pageTexts }
  expect([Object.keys(sharedTexts).length, Object.keys(catalogue).length]).toEqual([496, 1447])
  expect(Object.keys(ownTexts).filter(key => key in catalogue)).toEqual([])

  const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort()
  const wrong = Object.entries<TextRows[string]>({ ...catalogue, ...ownTexts, ...workflowTexts }).filter(
    ([, [english, chinese]]) =>
      !english ||
      !chinese ||
      /\p{Script=Han}/u.test(english) ||
      `${placeholders(english)}` !== `${placeholders(chinese)}`,
  )
  expect(wrong).toEqual([])
})

test.each([
  ['a key, without values', 'hint.supportVariableReply', undefined, 'Support using variables: {reply}'],
  ['a literal text', '节点 {title}: {error}', { title: 'A', error: 'B' }, '节点 A: B'],
  ['the value 0, and a value that is not given', '{count} of {total}', { count: 0 }, '0 of {total}'],
  ['values that look like placeholders or patterns', '{a}{b}', { a: '{b}', b: '$&' }, '{b}$&'],
  ['signs that other catalogues read as syntax', 'a@b | 50% $1', { a: 1 }, 'a@b | 50% $1'],
  ['the name of an inherited member', 'constructor', undefined, 'constructor'],
])('%s comes out as written', (_what, text, params, shown) => {
  expect(findText([sharedTexts], 'en-US', text, params)).toBe(shown)
})

/** What nodes of workflows tell, which is stored in Chinese. Prompts are for models. */
const told = Object.entries(
  import.meta.glob<string>('../workflow/nodes/*/*.ts', { query: '?raw', import: 'default', eager: true }),
).flatMap(([path, source]) =>
  path.endsWith('/prompt.ts')
    ? []
    : [...source.matchAll(/(['`])([^'`\n]*\p{Script=Han}[^'`\n]*)\1/gu)].map(([, , text]) => text),
)

test('a page starts in the stored language and changes at once; the host follows at its next start', async () => {
  appEnv.userData = appEnv.dataRoot = mkdtempSync(join(tmpdir(), 'lang-'))
  onTestFinished(() => rmSync(appEnv.dataRoot, { recursive: true }))
  config.set('lang', 'en-US')
  globalThis.$mapi = { config: { get: ask.bind(null, 'config:get'), set: ask.bind(null, 'config:set') } } as any

  const page = await import('./index')
  expect(await page.waitLocaleReady()).toBe('en-US')
  expect([page.translate('live.service'), page.translateText('取消')]).toEqual(['Live Console', '取消'])

  const stored = '节点 开始: 执行错误: Error: 没有, 节点 b: 代码语法错误: {x} (节点 c)'
  expect(page.translateStored(stored)).toBe('Start: Failed: Error: 没有, b: The code cannot be read: {x} (节点 c)')
  expect(page.translateStored('Error: 节点数据未配置')).toBe('No model is chosen')
  expect(page.translateStored('未找到记录')).toBe('Record not found')
  expect(page.translateStored('火山引擎语音合成失败（HTTP 500）')).toBe('Volcengine speech synthesis failed (HTTP 500)')
  const isEnglish = (text: string) => !/\p{Script=Han}/u.test(page.translateStored(text.replace(/\$\{.*?\}/g, 'x')))
  // Some stand before a reason.
  const untold = told.filter(text => !isEnglish(text) && !isEnglish(`${text}: x`))
  expect(untold, 'texts that texts/workflow.ts lacks').toEqual([])

  expect(page.translateStored('“开始”合成失败：合成文本为空')).toBe(
    '“开始” could not be spoken: There is no text to speak',
  )

  await readyAsync()
  const heard: string[] = []
  page.onLocaleChange(language => heard.push(language))
  const change = page.changeLocale('zh-CN')
  expect(page.translate('live.service')).toBe('直播控制台')
  await change
  expect(page.translateStored('Record not found')).toBe('未找到记录')
  expect(page.translateStored('Task incomplete, manual confirmation required')).toBe('任务未完成，需要手动确认')
  expect(heard).toEqual(['zh-CN'])
  expect(page.listLanguages().find(entry => entry.active)?.label).toBe('简体中文')

  expect([mainTranslate('live.service'), mainTranslate('menu.quit')]).toEqual(['Live Service', 'Quit'])
  await readyAsync()
  expect(mainTranslate('menu.quit')).toBe('退出')
})
