/** Every kind of task that the application can run, a line each. */
import type { TaskKind } from './runtime'

export const kinds: TaskKind[] = []
