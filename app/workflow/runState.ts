/** What a run has left in its document, apart from what the user has drawn. */
import { ObjectUtil } from '../lib/object'
import type { NodeProperties, WorkflowDocument } from './document'

const keys = ['status', 'statusMsg', 'runInputs', 'runOutputs', 'runData'] as const

/** A copy of the document that shows the run's state at the nodes that both have. */
export function overlayRunState(document: WorkflowDocument, run: WorkflowDocument): WorkflowDocument {
  const ran = new Map((run.nodes ?? []).map(({ id, properties }) => [id, properties]))
  return ObjectUtil.clone({
    ...document,
    status: run.status,
    nodes: (document.nodes ?? []).map(node => {
      const state = ran.get(node.id)
      return state ? { ...node, properties: withState(node.properties, state) } : node
    }),
  })
}

/** The properties with what a run has left in those of the same node. */
export function withState(properties: NodeProperties, state: NodeProperties): NodeProperties {
  const made = new Map(state.outputFields?.map(({ name, value }) => [name, value]))
  return {
    ...properties,
    ...Object.fromEntries(keys.filter(key => key in state).map(key => [key, state[key]])),
    outputFields: properties.outputFields?.map(field =>
      made.has(field.name) ? { ...field, value: made.get(field.name) } : field,
    ),
  }
}
