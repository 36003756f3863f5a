/** Texts in the page's language. What a template shows follows a change of language at once. */
import { ref } from 'vue'
import { findText, knownLanguage, type Language, type TextParams } from '../../texts/find'
import { ownTexts } from '../../texts/own'
import { pageTexts } from '../../texts/pages'
import { sharedTexts } from '../../texts/shared'
import { workflowTexts } from '../../texts/workflow'

const tables = [sharedTexts, pageTexts, ownTexts, workflowTexts]
const language = ref<Language>('zh-CN')
const listeners = new Set<(language: Language) => void>()

export type TextKey =
  keyof typeof sharedTexts | keyof typeof pageTexts | keyof typeof ownTexts | keyof typeof workflowTexts

export const translate = (key: TextKey, params?: TextParams) => translateText(key, params)

/** For a key known only at run time, and for a literal text, which comes back with its placeholders filled. */
export const translateText = (text: string, params?: TextParams) => findText(tables, language.value, text, params)

/**
 * Why a task has failed, or what it waits for, is stored as the user read it, in the language of that time; what the
 * host tells is in its own.
 */
const reasons = Object.entries({ ...sharedTexts, ...pageTexts, ...ownTexts })
  .filter(([key]) => /^(error\.|msg\.taskNotComplete)/.test(key))
  .flatMap(([key, texts]) => texts.map(text => ({ text, key })))

const stored = [...Object.keys(workflowTexts).map(text => ({ text, key: text })), ...reasons]
const hasValues = ({ text }: { text: string }) => text.includes('{')
const plain = new Map(stored.filter(one => !hasValues(one)).map(({ text, key }) => [text, key]))

/** The longest first, since a short one may also fit. `parts` are its words, with the names of its values between them. */
const patterns = stored
  .filter(hasValues)
  .sort((a, b) => b.text.length - a.text.length)
  .map(({ text, key }) => ({ key, parts: text.split(/\{(\w+)\}/) }))

/** The values that stand between the words, if the text has them all. A pattern would look for its end everywhere. */
function valuesIn(text: string, [begin, ...parts]: string[]) {
  const values: Record<string, string> = {}
  let from = begin.length
  if (!text.startsWith(begin) || !text.endsWith(parts.at(-1)!)) return
  for (let place = 0; place < parts.length; place += 2) {
    const [name, words] = parts.slice(place)
    const end = place + 2 < parts.length ? text.indexOf(words, from) : text.length - words.length
    if (end < from) return
    values[name] = text.slice(from, end)
    from = end + words.length
  }
  return values
}

/**
 * A text that was stored in Chinese, perhaps with values in it and others beside it, or a stored reason, in the page's
 * language.
 */
export const translateStored = (text: string) => translateWithin(text, deepest)

/** So many reasons stand within each other at most. A model may repeat one without end. */
const deepest = 10

function translateWithin(text: string, depth: number): string {
  if (!depth) return text
  const [first, ...more] = text.split(/(, ?)(?=节点 )/)
  if (more.length) return [first, ...more].map(part => translateWithin(part, depth)).join('')
  return findStored(text.replace(/^(Error: )+/, ''), depth) ?? translateText(text)
}

function findStored(text: string, depth: number) {
  for (const { key, parts } of patterns) {
    const values = valuesIn(text, parts)
    if (!values) continue
    // A "text" is the user's own, who looks for it in his file.
    const shown = Object.entries(values).map(([name, value]) => [
      name,
      name === 'text' ? value : translateWithin(value, depth - 1),
    ])
    return translateText(key, Object.fromEntries(shown))
  }
  const key = plain.get(text)
  return key && translateText(key)
}

/** For what is written in two languages, but is no text of the catalogue. */
export const isEnglish = () => language.value === 'en-US'

export function listLanguages() {
  const languages: { name: Language; label: string }[] = [
    { name: 'en-US', label: 'English' },
    { name: 'zh-CN', label: '简体中文' },
  ]
  return languages.map(entry => ({ ...entry, active: entry.name === language.value }))
}

/** Shows the page in another language at once; listeners hear of it when it is stored. */
export async function changeLocale(name: Language) {
  language.value = name
  await $mapi.config.set('lang', name)
  tellListeners()
}

/** Hears later changes only: who comes after the stored language was applied asks `waitLocaleReady` for it. */
export function onLocaleChange(listener: (language: Language) => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** The page's language, once the stored one is known. */
export async function waitLocaleReady() {
  await storedLanguageApplied
  return language.value
}

const storedLanguageApplied = applyStoredLanguage()

async function applyStoredLanguage() {
  if (!globalThis.$mapi) return
  // Another window may change the language too.
  globalThis.__page?.onBroadcast('ConfigChange', ({ key, value }) => {
    if (key !== 'lang' || language.value === knownLanguage(value)) return
    language.value = knownLanguage(value)
    tellListeners()
  })
  try {
    language.value = knownLanguage(await $mapi.config.get('lang', 'zh-CN'))
  } catch (error) {
    return console.error('Lang.read', error)
  }
  tellListeners()
}

function tellListeners() {
  for (const listener of listeners) listener(language.value)
}
