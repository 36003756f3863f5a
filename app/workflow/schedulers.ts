/** What each kind of node does, by its type. A kind that is missing here cannot run. */
import { functionCallScheduler } from './nodes/FunctionCall/schedule'
import { ifElseScheduler } from './nodes/IfElse/schedule'
import { startScheduler } from './nodes/Start/schedule'
import { variableScheduler } from './nodes/Variable/schedule'
import type { NodeScheduler } from './scheduler'

export const schedulerRegistry: Record<string, NodeScheduler | undefined> = {
  FunctionCall: functionCallScheduler,
  IfElse: ifElseScheduler,
  Start: startScheduler,
  Variable: variableScheduler,
}
