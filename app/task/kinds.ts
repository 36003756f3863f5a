/** Every kind of task that the application can run, a line each. */
import { singleCallKinds } from './model/single'
import type { TaskKind } from './runtime'

export const kinds: TaskKind[] = [...singleCallKinds]
