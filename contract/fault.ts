/** A failure that can happen in normal use. Its text is the stable name that callers compare and pages translate. */
export class Fault extends Error {
  override name = 'Fault'
  /** The bare text, as task rows and callers across processes want it. */
  override toString() {
    return this.message
  }
}

/** The text of whatever was thrown, without a stack: what may cross a process boundary. */
export function faultText(thrown: unknown): string {
  return thrown instanceof Error ? thrown.message : String(thrown)
}
