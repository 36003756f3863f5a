/** Random texts, placeholders and titles. */
const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'
const alphabet = `${letters}0123456789`

/** The title of a task that speaks the text: one line that can also name its file. */
export function titleOf(text: string) {
  const line = text
    .replace(/[\\/:*?"<>|]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  return [...line].slice(0, 100).join('').trim() || 'EMPTY'
}

export const StringUtil = {
  /** Letters and digits, beginning with a letter, so that it also serves as a variable's name. */
  random: (length: number) =>
    Array.from({ length }, (_, place) => {
      const from = place === 0 ? letters : alphabet
      return from[Math.floor(Math.random() * from.length)]
    }).join(''),
  uuid: () => crypto.randomUUID(),
  /** Fills each "{name}" that `params` knows; others stay as they are. */
  replaceParam: (text: string, params: Record<string, unknown>) =>
    text.replace(/\{([^{}]+)\}/g, (whole, name) => (Object.hasOwn(params, name) ? String(params[name]) : whole)),
}
