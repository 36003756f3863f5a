/**
 * Scripts and patterns of users may never return, and then block the window until it is killed. While one is called its
 * run stands in a stored document, so that the next start does not hang on the same script.
 */
const calls = new Map<string, string>()
const store = () => $mapi.storage.set('workflow', 'userCode', Object.fromEntries(calls))

export async function callUserCode<Answer>(runId: number, nodeId: string, call: () => Answer | Promise<Answer>) {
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
export async function takeEndlessCalls(): Promise<Record<string, string>> {
  const found = await $mapi.storage.get('workflow', 'userCode', {})
  if (Object.keys(found).length) await store()
  return found
}
