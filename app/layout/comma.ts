/**
 * "1,5", as half of the world writes it, is a number. A browser in English drops the comma, which would make it 15; one
 * in German reads it itself.
 */
const dropsComma = (1.5).toLocaleString() === '1.5'

/** The field that has got a comma since it was changed last. */
let field: EventTarget | null = null

export function takeComma(event: InputEvent) {
  const { type } = event.target as HTMLInputElement
  // What an input method composes can't be replaced.
  if (!dropsComma || type !== 'number' || !event.cancelable) return
  // Of several marks the browser drops the right ones: 1,000,000 and 1,000.5.
  if (!/^[^,.]*,[^,.]*$/.test(event.data ?? '')) return
  event.preventDefault()
  document.execCommand('insertText', false, event.data!.replace(',', '.'))
  field = event.target
}

/** Where numbers are whole, "1,000" is a thousand. That shows only at the end. */
export function endComma({ target }: Event) {
  const { value, step } = target as HTMLInputElement
  const isGrouped = target === field && Number(step) % 1 === 0 && /^-?[1-9]\d{0,2}\.(\d{3})+$/.test(value)
  if (isGrouped) (target as HTMLInputElement).value = value.replace('.', '')
  field = null
}
