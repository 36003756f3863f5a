/**
 * Scripts of users may never return, and then block the window until it is loaded anew. While one is called its run stands
 * in a stored document, so that the next page does not hang on the same script.
 */
const calls = new Map<string, string>()
const store = () => $mapi.storage.set('workflow', 'userCode', Object.fromEntries(calls))

let left: Promise<Record<string, string>> | undefined
/** What the last life of the page has stored, read before this one stores anything. */
const readLeft = (): Promise<Record<string, string>> => (left ??= $mapi.storage.get('workflow', 'userCode', {}))

export async function callUserCode<Answer>(runId: number, nodeId: string, call: () => Answer | Promise<Answer>) {
  await readLeft()
  calls.set(String(runId), nodeId)
  await store()
  try {
    // A promise has returned.
    return call()
  } finally {
    calls.delete(String(runId))
    void store()
  }
}

/** Answers the nodes within whose scripts the last life of the page has ended, by the ids of their runs. */
export async function takeEndlessCalls() {
  const found = await readLeft()
  if (Object.keys(found).length) await store()
  return found
}
