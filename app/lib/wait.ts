/** Waiting: for a time, for a condition, for the next frames. */
export const sleep = (ms = 1000) => new Promise<true>(resolve => setTimeout(resolve, ms, true))

/** Answers true once the predicate holds, false when the time is over. */
export function waitUntil(predicate: () => unknown, intervalMs = 10, timeoutSeconds = 3600): Promise<boolean> {
  const start = Date.now()
  return new Promise(resolve => {
    const end = (held: boolean) => {
      clearInterval(timer)
      resolve(held)
    }
    const timer = setInterval(async () => {
      if (Date.now() - start > timeoutSeconds * 1000 || typeof predicate !== 'function') return end(false)
      try {
        if (await predicate()) end(true)
      } catch {
        // A predicate that fails counts as not true.
      }
    }, intervalMs)
  })
}

/** Calls `fn` every `ms`, but never more often than the screen is drawn. Answers how to stop it. */
export function rafInterval(fn: () => void, ms: number) {
  let due = performance.now() + ms
  let stopped = false
  const frame = (now: number) => {
    if (stopped) return
    if (now >= due) {
      due += ms
      fn()
    }
    requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
  return () => void (stopped = true)
}
