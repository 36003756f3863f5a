/**
 * Scripts of users may never return, and then block the window until it is loaded anew. While one is called its run stands
 * in a stored document, so that the next page does not hang on the same script.
 */
import { crashNotes } from '../lib/crashNotes'
import { useTaskStore } from '../task/store'

const calls = new Map<string, string>()
const store = () => $mapi.storage.set('workflow', 'userCode', Object.fromEntries(calls))

/** One that has answered with a promise may block the window later. */
const waiting = crashNotes('Workflow.userCode')

let left: Promise<Record<string, string>> | undefined
/** What the last life of the page has stored, read before this one stores anything. */
const readLeft = (): Promise<Record<string, string>> => (left ??= $mapi.storage.get('workflow', 'userCode', {}))

export async function callUserCode<Answer>(runId: number, nodeId: string, call: () => Answer | Promise<Answer>) {
  await readLeft()
  calls.set(String(runId), nodeId)
  await store()
  waiting.set(String(runId), nodeId)
  try {
    return await begin(runId, call)
  } finally {
    waiting.delete(String(runId))
  }
}

function begin<Answer>(runId: number, call: () => Answer) {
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
  // Beside other work it may be innocent, and is called again.
  const guilty = Object.entries(waiting.left).filter(([runId]) => useTaskStore().crashedAlone('Workflow', runId))
  const found = { ...Object.fromEntries(guilty), ...(await readLeft()) }
  if (Object.keys(found).length) await store()
  return found
}
