/** What a run has left in its document, apart from what the user has drawn. */
import type { NodeProperties, WorkflowDocument, WorkflowNode } from './document'

const keys = ['status', 'statusMsg', 'runInputs', 'runOutputs', 'runData'] as const

/** What a node holds that has never run. */
export function neverRan({ type, properties: { outputFields } }: WorkflowNode): Partial<NodeProperties> {
  // What a workflow is given is what its Start node hands on.
  const fields = type === 'Start' ? outputFields : outputFields?.map(({ value: _, ...field }) => field)
  const blank = { runInputs: {}, runOutputs: {}, runData: {}, ...(fields && { outputFields: fields }) }
  return { status: 'idle', statusMsg: '', ...blank }
}

/** The document with the run's state at the nodes that both have. It shares what it holds with them. */
export function overlayRunState(document: WorkflowDocument, run: WorkflowDocument): WorkflowDocument {
  const ran = new Map((run.nodes ?? []).map(({ id, properties }) => [id, properties]))
  return {
    ...document,
    status: run.status,
    nodes: (document.nodes ?? []).map(node => {
      const { properties } = node
      const state = ran.get(node.id)
      if (!state) return node
      // Who reads a saved workflow finds in it what the node at work may refer to.
      const { runRuntime } = state
      return {
        ...node,
        properties: { ...properties, ...stateFor(properties, state), ...(runRuntime && { runRuntime }) },
      }
    }),
  }
}

/** What a run has left in the properties `ran`, for those of the same node as it is drawn now. */
export function stateFor({ outputFields }: NodeProperties, ran: NodeProperties): Partial<NodeProperties> {
  const made = new Map(ran.outputFields?.map(({ name, value }) => [name, value]))
  return {
    ...Object.fromEntries(keys.filter(key => key in ran).map(key => [key, ran[key]])),
    outputFields: outputFields?.map(field =>
      made.has(field.name) ? { ...field, value: made.get(field.name) } : field,
    ),
  }
}
