/** What the host and the process of a page say to each other. Nothing of media passes here. */
export type LogEntry = [level: 'info' | 'error', label: string, data: unknown]

export type ToHost =
  | { type: 'ready'; address: string }
  | { type: 'log'; entries: LogEntry[] }
  /** Asks for the configured folder of the file hub. */
  | { type: 'hubRoot'; id: number }
  /** The hub is about to make the file. */
  | { type: 'hubMade'; id: number; path: string }

export type FromHost =
  | { type: 'answer'; id: number; value: string }
  /** The page is gone: end what runs for it, then yourself. */
  | { type: 'end' }
