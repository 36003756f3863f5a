/** The tasks that are to be cancelled. A mark holds for an hour, also when its task comes into the queue only later. */
const life = 3600_000

export function createCancels() {
  const marks = new Map<string, number>()
  return {
    ask: (key: string) => void marks.set(key, Date.now() + life),
    /** Whether a cancel was asked for; the first who asks takes it. */
    take(key: string) {
      for (const [key, end] of marks) if (end < Date.now()) marks.delete(key)
      return marks.delete(key)
    },
  }
}
