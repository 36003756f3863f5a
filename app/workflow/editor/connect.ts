/** Joins two nodes. */
import type { NodeField, WorkflowEdge } from '../document'
import type { Graph } from '../graph'

type Ends = Pick<WorkflowEdge, 'sourceNodeId' | 'sourceAnchorId' | 'targetNodeId' | 'targetAnchorId'>

const names = ['sourceNodeId', 'sourceAnchorId', 'targetNodeId', 'targetAnchorId'] as const

/** With the id of an edge that one is led elsewhere. */
export function connect(graph: Graph, ends: Ends, id: string = crypto.randomUUID()) {
  if ([...graph.edges.values()].some(edge => names.every(name => edge[name] === ends[name]))) return
  graph.edges.set(id, { id, type: 'default-edge', ...ends })
  handOnFiles(graph, ends)
}

/** A node that still lacks a file takes the one that the node before it makes. */
function handOnFiles({ nodes }: Graph, { sourceNodeId, targetNodeId }: Ends) {
  const { title, outputFields = [] } = nodes.get(sourceNodeId)!.properties
  for (const field of nodes.get(targetNodeId)!.properties.inputFields ?? []) {
    if (field.type !== 'file' || field.value || field.defaultValue) continue
    const made = outputFields.find(output => output.type === 'file' && isAccepted(field, output))
    if (made) field.value = `\${${title}.${made.name}}`
  }
}

const isAccepted = ({ fileExtensions: wanted = [] }: NodeField, { fileExtensions: made = [] }: NodeField) =>
  !wanted.length || !made.length || made.some(extension => wanted.includes(extension))
