/** Lets others listen to what a part of the desktop tells. */
type Listener = (...data: any[]) => void

export function makeEvents<Events extends { [Name in keyof Events]: Listener }>() {
  const listeners = new Map<keyof Events, Set<Listener>>()
  return {
    /** Answers how to stop listening. */
    on<Name extends keyof Events>(event: Name, listener: Events[Name]) {
      const all = listeners.get(event) ?? new Set()
      listeners.set(event, all.add(listener))
      return () => void all.delete(listener)
    },
    emit<Name extends keyof Events>(event: Name, ...data: Parameters<Events[Name]>) {
      listeners.get(event)?.forEach(listener => listener(...data))
    },
  }
}
