/** Joins two nodes. */
import type { NodeField, WorkflowEdge } from '../document'
import type { Graph } from '../graph'

type Ends = Pick<WorkflowEdge, 'sourceNodeId' | 'sourceAnchorId' | 'targetNodeId' | 'targetAnchorId'>

const names = ['sourceNodeId', 'sourceAnchorId', 'targetNodeId', 'targetAnchorId'] as const

/** With the id of an edge that one is led elsewhere. */
export function connect(graph: Graph, ends: Ends, id: string = crypto.randomUUID()) {
  if ([...graph.edges.values()].some(edge => names.every(name => edge[name] === ends[name]))) return
  graph.edges.set(id, { id, type: 'default-edge', ...ends })
  handOnFile(graph, ends)
}

/** A node that still lacks its file takes the one that the node before it makes. */
function handOnFile({ nodes }: Graph, { sourceNodeId, targetNodeId }: Ends) {
  const { title, outputFields = [] } = nodes.get(sourceNodeId)!.properties
  const { inputFields = [] } = nodes.get(targetNodeId)!.properties
  const made = outputFields.find(({ type }) => type === 'file')
  const field = made && inputFields.find(field => field.type === 'file' && isAccepted(field, made))
  if (field && !field.value && !field.defaultValue) field.value = `\${${title}.${made.name}}`
}

const isAccepted = ({ fileExtensions: wanted = [] }: NodeField, { fileExtensions: made = [] }: NodeField) =>
  !wanted.length || !made.length || made.some(extension => wanted.includes(extension))
