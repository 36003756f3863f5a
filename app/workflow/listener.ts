/** What a run of a workflow is asked for, and what it tells. */
import type { NodeProperties, NodeRunStatus, WorkflowDocument, WorkflowRunParams, WorkflowRunStatus } from './document'
import type { NodeRunParams, NodeRunResult } from './scheduler'

export type Results = Map<string, NodeRunResult>

/** What a run tells while it goes on. */
export interface WorkflowListener {
  onNodeStatusChange?(document: WorkflowDocument, nodeId: string, status: NodeRunStatus, statusMsg: string): void
  onNodeDataChange?(document: WorkflowDocument, nodeId: string, properties: Partial<NodeProperties>): void
  onNodeStart?(document: WorkflowDocument, nodeId: string, params: NodeRunParams): void
  onNodeFinish?(document: WorkflowDocument, nodeId: string, result: NodeRunResult): void
  onStatusChange?(document: WorkflowDocument, status: WorkflowRunStatus, statusMsg: string): void
  /** Called once. A run that stops before its end has no error. */
  onFinish?(document: WorkflowDocument, success: boolean, errors: string[], results: Results): void
  onLog?(document: WorkflowDocument, level: 'info' | 'warn' | 'error', message: string): void
}

export interface WorkflowEngineOptions extends WorkflowRunParams, WorkflowListener {
  /** Stores now what the run has reached. */
  save?(): Promise<void>
  callUserCode?<Answer>(nodeId: string, call: () => Answer | Promise<Answer>): Promise<Answer>
}

export interface WorkflowRunResult {
  success: boolean
  errors: string[]
  results: Results
}
