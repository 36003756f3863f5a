/** A failure that can happen in normal use. Its text is the stable name that callers compare and pages translate. */
export class Fault extends Error {
  override name = 'Fault'
  /** A model or a server may give its reason as anything. */
  constructor(reason: unknown, options?: ErrorOptions) {
    super(faultText(reason), options)
  }
  /** The bare text, as task rows and callers across processes want it. */
  override toString() {
    return this.message
  }
}

/** The text of whatever was thrown, without a stack: what may cross a process boundary. */
export function faultText(thrown: unknown): string {
  if (thrown instanceof Error) return thrown.message
  if (typeof thrown !== 'object' || thrown === null) return String(thrown)
  const { message, msg } = thrown as Record<string, unknown>
  const text = message ?? msg
  return typeof text === 'string' && text ? text : JSON.stringify(thrown)
}
