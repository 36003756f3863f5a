/** How each kind of node looks, in the order in which the editor offers them. */
import type { WorkflowNodeDefinition } from './definition'
import { fileCopy } from './nodes/FileCopy'
import { fileList } from './nodes/FileList'
import { fileMove } from './nodes/FileMove'
import { functionCall } from './nodes/FunctionCall'
import { ifElse } from './nodes/IfElse'
import { jsRunner } from './nodes/JsRunner'
import { llm } from './nodes/LLM'
import { mcpToolsCall } from './nodes/McpToolsCall'
import { randomValue } from './nodes/RandomValue'
import { regexExtract } from './nodes/RegexExtract'
import { start } from './nodes/Start'
import { variable } from './nodes/Variable'

/**
 * The list of nodes to add leaves out Start, since a workflow has one already, and FunctionCall,
 * in whose place it shows an entry for each registered function behind these kinds. The rest keep
 * this order, so moving a line moves its entry.
 */
export const builtinNodeDefinitions: WorkflowNodeDefinition[] = [
  fileCopy,
  fileList,
  fileMove,
  functionCall,
  ifElse,
  jsRunner,
  llm,
  mcpToolsCall,
  randomValue,
  regexExtract,
  start,
  variable,
]
