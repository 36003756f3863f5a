/** Texts and tables that the user may change, in the storage document `data`. */
import { recordsOf, textOf } from '../../contract/data'

export interface Replacement {
  key: string
  value: string
}

export const defaultSoundGenerateReplaceContent: Replacement[] = [...'一二三四五六七八九', '十'].map(
  (value, index) => ({
    key: String(index + 1),
    value,
  }),
)

/** An absent entry is stored with its default first. */
export const getDataConfig = <T>(name: string, defaultValue: T) => $mapi.storage.get<T>('data', name, defaultValue)

const isDefault = ({ key, value }: Replacement) =>
  defaultSoundGenerateReplaceContent.some(one => one.key === key && one.value === value)

/** A number with nothing to it: neither 2024 nor 3.5, 8:30, 8：30, 3-5, 3~5, -5, 10%, 10℃, ¥10 or MP3. */
const wholeNumber = (digits: string) =>
  new RegExp(String.raw`(?<![\w\p{S}\p{Pd}]|\d[.,:/：])${digits}(?![\w\p{S}\p{Pd}%％]|[.,:/：]\d)`, 'gu')

/**
 * Writes out, for a synthesis, what it would read wrongly. Later entries see what earlier ones have left. The default
 * ones are Chinese numbers, unless the user spells digits one by one. A number alone is in the language of the `whole`.
 */
export async function applySoundGenerateReplaceContent(text: string, whole = text): Promise<string> {
  if (!text) return text
  const stored = await getDataConfig('SoundGenerateReplaceContent', defaultSoundGenerateReplaceContent)
  // The stored file may have been damaged by hand.
  const table = recordsOf(stored).map(({ key, value }) => ({ key: textOf(key), value: textOf(value) }))
  const areSpelled = table.some(entry => /^\d$/.test(entry.key) && !isDefault(entry))
  const words = /\p{L}/u.test(text) ? text : whole
  const isForeign = /\p{L}/u.test(words) && !/\p{Script=Han}/u.test(words)
  return table.reduce((result, entry) => {
    const { key, value } = entry
    if (!key) return result
    if (areSpelled || !isDefault(entry)) return result.replaceAll(key, () => value)
    return isForeign ? result : result.replace(wholeNumber(key), value)
  }, text)
}
