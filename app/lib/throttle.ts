/** Holds back calls that come too often, each key for itself. */
type Key = string | number

interface State {
  ranAt: number
  timer?: ReturnType<typeof setTimeout>
  /** Arguments of the latest call. */
  args: unknown[]
  answer?: unknown
}

/**
 * The first call of a key runs at once, later ones within `wait` milliseconds run together at its end, with the latest
 * arguments. `flush` runs what is held back now.
 */
export function throttleByKey<K extends Key, Args extends unknown[], Answer>(
  fn: (key: K, ...args: Args) => Answer,
  wait: number,
  { leading = true, trailing = true } = {},
) {
  const states = new Map<K, State>()

  function flush(key: K): Answer | undefined {
    const state = states.get(key)
    states.delete(key)
    if (!state?.timer) return
    clearTimeout(state.timer)
    return fn(key, ...(state.args as Args))
  }

  function call(key: K, ...args: Args): Answer | undefined {
    // The system's clock may be set back by hours.
    const now = performance.now()
    const state = states.get(key) ?? { ranAt: -Infinity, args }
    states.set(key, state)
    state.args = args
    let left = state.ranAt + wait - now
    if (left <= 0) {
      state.ranAt = now
      if (leading) {
        clearTimeout(state.timer)
        state.timer = undefined
        state.answer = fn(key, ...args)
        return state.answer as Answer
      }
      left = wait
    }
    if (trailing) state.timer ??= setTimeout(flush, left, key)
    return state.answer as Answer | undefined
  }

  return Object.assign(call, { flush })
}
