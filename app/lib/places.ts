/** Lets only so many work at once. The others wait in line, and leave it as soon as they are to stop. */
export function createPlaces(count: number) {
  let free = count
  const line = new Set<() => void>()

  function wait(signal?: AbortSignal) {
    return new Promise<void>((resolve, reject) => {
      const end = (settle: () => void) => () => {
        line.delete(enter)
        signal?.removeEventListener('abort', leave)
        settle()
      }
      const enter = end(resolve)
      const leave = end(() => reject(signal!.reason))
      line.add(enter)
      signal?.addEventListener('abort', leave)
    })
  }

  return async <T>(work: () => Promise<T>, signal?: AbortSignal): Promise<T> => {
    signal?.throwIfAborted()
    if (free) free--
    else await wait(signal)
    try {
      return await work()
    } finally {
      const [next] = line
      if (next) next()
      else free++
    }
  }
}
