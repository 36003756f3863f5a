/** What the user reads for each value of a setting. */
import { translate, type TextKey } from '../lang'

export const labels = <Value extends string>(texts: Record<Value, TextKey>) => {
  const all = Object.entries(texts) as [Value, TextKey][]
  return {
    options: () => all.map(([value, text]) => ({ value, label: translate(text) })),
    /** A value that is not known is its own label. */
    labelOf: (value: string) => (Object.hasOwn(texts, value) ? translate(texts[value as Value]) : value),
  }
}
