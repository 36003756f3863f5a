/** How each kind of node looks, in the order in which the editor offers them. */
import type { WorkflowNodeDefinition } from './definition'
import { functionCall } from './nodes/FunctionCall'
import { ifElse } from './nodes/IfElse'
import { start } from './nodes/Start'
import { variable } from './nodes/Variable'

export const builtinNodeDefinitions: WorkflowNodeDefinition[] = [functionCall, ifElse, start, variable]
