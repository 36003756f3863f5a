/** Random texts and placeholders. */
const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'
const alphabet = `${letters}0123456789`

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
