/** Finds a text in its language and fills its placeholders. Host and pages both use it. */
export type Language = 'en-US' | 'zh-CN'
export type TextRows = Record<string, readonly [english: string, chinese: string]>
export type TextParams = Record<string, string | number>

/** Anything but English is shown in Chinese, also a name that somebody wrote into the settings file by hand. */
export const knownLanguage = (name: unknown): Language => (name === 'en-US' ? name : 'zh-CN')

/** The first table that holds the key decides. What is no key is itself the text. */
export function findText(tables: TextRows[], language: Language, key: string, params?: TextParams | null) {
  const row = tables.find(table => Object.hasOwn(table, key))?.[key]
  const text = row ? row[language === 'en-US' ? 0 : 1] : key
  if (!params) return text
  return text.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(params, name) ? String(params[name]) : placeholder,
  )
}
