/**
 * Scripts of users may never return, and then block the window until it is loaded anew. While one is called its run stands
 * in a stored document, so that the next page does not hang on the same script.
 */
import { recordOf, jsonOf } from '../../contract/data'

const calls = new Map<string, string>()
const store = () => $mapi.storage.set('workflow', 'userCode', Object.fromEntries(calls))

/**
 * One that has answered with a promise may block the window later. Whoever loads the page anew or starts the application
 * again lets it go on: only the page behind a crash finds here what was waited for.
 */
const waitingKey = 'Workflow.userCode'
const waiting = new Map<string, string>()
const noteWaiting = () => sessionStorage.setItem(waitingKey, JSON.stringify(Object.fromEntries(waiting)))
const crashed = recordOf(jsonOf(sessionStorage.getItem(waitingKey)))
noteWaiting()
addEventListener('pagehide', () => sessionStorage.removeItem(waitingKey))

let left: Promise<Record<string, string>> | undefined
/** What the last life of the page has stored, read before this one stores anything. */
const readLeft = (): Promise<Record<string, string>> => (left ??= $mapi.storage.get('workflow', 'userCode', {}))

export async function callUserCode<Answer>(runId: number, nodeId: string, call: () => Answer | Promise<Answer>) {
  await readLeft()
  calls.set(String(runId), nodeId)
  await store()
  waiting.set(String(runId), nodeId)
  noteWaiting()
  try {
    return await begin(runId, call)
  } finally {
    waiting.delete(String(runId))
    noteWaiting()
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
  const found = { ...crashed, ...(await readLeft()) }
  if (Object.keys(found).length) await store()
  return found
}
