/** Data from outside, such as a package, a server or a caller: takes what has the wanted type and nothing else. */
export const isRecord = (value: unknown): value is Record<string, any> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const isPlain = (value: unknown): value is string | number | boolean =>
  ['string', 'number', 'boolean'].includes(typeof value)

export const recordOf = (value: unknown): Record<string, any> => (isRecord(value) ? value : {})
export const listOf = (value: unknown): any[] => (Array.isArray(value) ? value : [])
export const recordsOf = (value: unknown) => listOf(value).filter(isRecord)

export const textOf = (value: unknown, fallback = '') => (isPlain(value) ? String(value) : fallback)
export const textsOf = (value: unknown) => listOf(value).filter(isPlain).map(String)

export const numberOf = (value: unknown) =>
  isPlain(value) && value !== '' && isFinite(Number(value)) ? Number(value) : undefined

/** What a JSON text holds; undefined for any other text. */
export function jsonOf(text: unknown): any {
  try {
    return JSON.parse(textOf(text))
  } catch {
    return undefined
  }
}

/** Empty for anything but a page or file of the web. */
export const webAddress = (value: unknown) => (/^https?:/i.test(textOf(value)) ? textOf(value) : '')
