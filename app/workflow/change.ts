/** Who wants to know how runs get on. */
import type { WorkflowListener } from './listener'
import type { WorkflowLogRecord } from './service'

/** What the engine tells, with the workflow and the run in front. */
type WorkflowChangeListener = {
  [Name in keyof WorkflowListener]: NonNullable<WorkflowListener[Name]> extends (...args: infer Args) => void
    ? (workflowId: number, runId: number, ...args: Args) => void
    : never
}

let listeners: WorkflowChangeListener[] = []

export const onChange = (listener: WorkflowChangeListener) => void (listeners = [...listeners, listener])

export const offChange = (listener: WorkflowChangeListener) =>
  void (listeners = listeners.filter(one => one !== listener))

type Args<Name extends keyof WorkflowListener> = Parameters<NonNullable<WorkflowListener[Name]>>

/** A listener that fails stops neither the run nor the others. */
export function fireChange<Name extends keyof WorkflowListener>(
  { workflowId, id }: Pick<WorkflowLogRecord, 'workflowId' | 'id'>,
  name: Name,
  ...args: Args<Name>
) {
  for (const listener of listeners) {
    try {
      ;(listener[name] as ((...args: unknown[]) => void) | undefined)?.(workflowId, id, ...args)
    } catch (error) {
      console.error('Workflow.Change.Error', error)
    }
  }
}
