/** Lets changes of one thing follow one another, while those of different things run side by side. */
export function createTurns<Key>() {
  const last = new Map<Key, Promise<unknown>>()
  return <T>(key: Key, work: () => Promise<T>): Promise<T> => {
    const turn = (last.get(key) ?? Promise.resolve()).then(work, work)
    const forget = () => void (last.get(key) === turn && last.delete(key))
    last.set(key, turn)
    turn.then(forget, forget)
    return turn
  }
}
