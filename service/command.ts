/** Command lines as text. */

/** For host code that writes a command line as one text. */
export const quotaPath = (path: string) => `"${path}"`

/** Splits at blanks and tabs outside quotes. Quotes and backslashes stay in the parts, for the shell to read. */
export function parseCommandArgs(text: string): string[] {
  const parts: string[] = []
  let part = ''
  let quote = ''
  let escaped = false
  for (const character of text) {
    if (!quote && !escaped && (character === ' ' || character === '\t')) {
      if (part) parts.push(part)
      part = ''
      continue
    }
    part += character
    if (escaped) escaped = false
    else if (character === '\\') escaped = true
    else if (character === quote) quote = ''
    else if (!quote && (character === '"' || character === "'")) quote = character
  }
  if (part) parts.push(part)
  return parts
}
