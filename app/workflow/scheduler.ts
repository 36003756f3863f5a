/** What one kind of node does when a workflow runs. `schedule.ts` in the kind's folder holds it. */
import type { NodeProperties, NodeRunStatus, Variables, WorkflowNode } from './document'

export interface NodeScheduler {
  /** A failure is best told by a result with the status "error"; what is thrown becomes one. */
  run(context: NodeRunContext, params: NodeRunParams): Promise<NodeRunResult> | NodeRunResult
  /** Throws a text when the node cannot run as it is set up. */
  check?(node: WorkflowNode): Promise<void> | void
  /**
   * A cancelled run waits until `run` has answered, which must then come soon. Otherwise the run ends at once and a late
   * answer is dropped.
   */
  endsItself?: true
  /** The settings in `data` whose texts may hold references. They follow when a node is renamed. */
  references?: string[]
}

export interface NodeRunContext {
  /** Aborts when the run is cancelled. */
  signal: AbortSignal
  /** With `merge` each given object is laid over the node's present one. */
  updateNodeData(nodeId: string, properties: Partial<NodeProperties>, merge?: boolean): void
  /** Laid over the present run data. Once the promise is kept, the data outlasts a crash. */
  updateNodeRunData(nodeId: string, runData: Record<string, any>): Promise<void>
  /**
   * Calls a script of the user, which may never return and block the whole window: a run that was stopped within it is not
   * continued at the next start.
   */
  callUserCode<Answer>(call: () => Answer | Promise<Answer>): Promise<Answer>
}

export interface NodeRunParams {
  node: WorkflowNode
  /** The inputs by their name, references resolved. */
  runInputs: Record<string, any>
  /** Empty, or in a continued run what the last attempt has left. */
  runData: Record<string, any>
  /** For `resolveVariables`, where settings hold references. */
  variables: Variables
}

export interface NodeRunResult {
  status: NodeRunStatus
  statusMsg?: string
  /** By the names of the output fields. */
  runOutputs: Record<string, any>
  runData?: Record<string, any>
  /** With the status "pause": the run goes on when this task has succeeded. */
  pauseByType?: 'task' | ''
  pauseById?: string | number
}
