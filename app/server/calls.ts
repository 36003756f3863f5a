/** The calls of model functions in progress, and how a task's own ones are cancelled. */
import type { ServerInfo } from '../../contract/record'
import { sleep } from '../lib/wait'

interface ServerCall {
  /** Of the server. */
  key: string
  /** Id of the task row that it works for, or empty. */
  row: string
  /** Whom it was sent to: the user may delete the server while it works. */
  server: ServerInfo
  cancelled?: boolean
}

export function createServerCalls(cancelServer: (key: string, server?: ServerInfo) => Promise<void>) {
  /** Oldest first. */
  const calls: ServerCall[] = []

  /** A cancel that reaches the server before it has begun with the call is lost, so another follows. */
  async function cancelCall(call: ServerCall) {
    if (call.cancelled) return
    call.cancelled = true
    for (let pause = 1000; calls.includes(call); pause *= 2) {
      await cancelServer(call.key, call.server)
      await sleep(pause)
    }
  }

  return {
    begin(call: ServerCall) {
      calls.push(call)
      return () => void calls.splice(calls.indexOf(call), 1)
    },
    isBusy: (key: string) => calls.some(call => call.key === key),
    /** Whether something still works for the task that nobody has told to stop. */
    worksFor: (row: string) => calls.some(call => call.row === row && !call.cancelled),

    /** Stops what works for a task, also on the server that it names. A server that works for another is left alone. */
    async cancelRow(row: string, named: string[]) {
      const keys = new Set([...calls.filter(call => call.row === row).map(({ key }) => key), ...named])
      const cancels = [...keys].map(key => {
        // A server does one call at a time, the oldest.
        const working = calls.find(call => call.key === key)
        if (!working) return cancelServer(key)
        return working.row === row && cancelCall(working)
      })
      await Promise.all(cancels)
    },
  }
}
