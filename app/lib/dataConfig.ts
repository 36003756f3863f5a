/** Texts and tables that the user may change, in the storage document `data`. */
import { recordsOf } from '../../contract/data'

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

/** Writes out, for a synthesis, what it would read wrongly. Later entries see what earlier ones have left. */
export async function applySoundGenerateReplaceContent(text: string): Promise<string> {
  if (!text) return text
  const table = await getDataConfig('SoundGenerateReplaceContent', defaultSoundGenerateReplaceContent)
  // The stored file may have been damaged by hand.
  return recordsOf(table).reduce(
    (result: string, { key, value }) => (key ? result.replaceAll(String(key), () => String(value)) : result),
    text,
  )
}
