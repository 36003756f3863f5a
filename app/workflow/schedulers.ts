/** What each kind of node does, by its type. A kind that is missing here cannot run. */
import { fileCopyScheduler } from './nodes/FileCopy/schedule'
import { fileListScheduler } from './nodes/FileList/schedule'
import { fileMoveScheduler } from './nodes/FileMove/schedule'
import { functionCallScheduler } from './nodes/FunctionCall/schedule'
import { ifElseScheduler } from './nodes/IfElse/schedule'
import { jsRunnerScheduler } from './nodes/JsRunner/schedule'
import { llmScheduler } from './nodes/LLM/schedule'
import { mcpToolsCallScheduler } from './nodes/McpToolsCall/schedule'
import { randomValueScheduler } from './nodes/RandomValue/schedule'
import { regexExtractScheduler } from './nodes/RegexExtract/schedule'
import { startScheduler } from './nodes/Start/schedule'
import { variableScheduler } from './nodes/Variable/schedule'
import type { NodeScheduler } from './scheduler'

/**
 * The keys are the types that nodes carry in their documents, so renaming one leaves saved
 * workflows with that type without a scheduler. A new kind needs its import and an entry here.
 * `undefined` belongs to the value's type because a document may name a type that is not listed:
 * the compiler then makes whoever looks one up deal with that, as validation does by refusing the
 * workflow.
 */
export const schedulerRegistry: Record<string, NodeScheduler | undefined> = {
  FileCopy: fileCopyScheduler,
  FileList: fileListScheduler,
  FileMove: fileMoveScheduler,
  FunctionCall: functionCallScheduler,
  IfElse: ifElseScheduler,
  JsRunner: jsRunnerScheduler,
  LLM: llmScheduler,
  McpToolsCall: mcpToolsCallScheduler,
  RandomValue: randomValueScheduler,
  RegexExtract: regexExtractScheduler,
  Start: startScheduler,
  Variable: variableScheduler,
}
