/** Keys with which people use the services of others. */

/** As it can be sent: blanks and signs that nobody sees come along when a key is copied. Nothing for what is no key. */
export function sentKey(typed: string) {
  const key = typed.replace(/[\u200B-\u200D\u2060\uFEFF]/g, '').trim()
  return /[^ -~]/.test(key) ? undefined : key
}
