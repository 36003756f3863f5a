/** Nodes that were copied, for this workflow or another. */
import { ObjectUtil } from '../../lib/object'
import type { WorkflowEdge, WorkflowNode } from '../document'
import { newNodeId, uniqueNodeTitle, type Graph } from '../graph'
import { renameReferences, titleChange, type Renamed } from '../renameReferences'

let copied: { nodes: WorkflowNode[]; edges: WorkflowEdge[] } = { nodes: [], edges: [] }

/** The selected nodes with the edges between them. A workflow has one Start node, which stays alone. */
export function copySelected({ nodes, edges, selected }: Graph) {
  const taken = [...nodes.values()].filter(({ id, type }) => selected.has(id) && type !== 'Start')
  if (!taken.length) return
  const ids = new Set(taken.map(({ id }) => id))
  const between = [...edges.values()].filter(edge => ids.has(edge.sourceNodeId) && ids.has(edge.targetNodeId))
  copied = ObjectUtil.clone({ nodes: taken, edges: between })
}

/** Adds copies that have never run. They refer to each other as their originals do. */
export function paste(graph: Graph) {
  const { nodes, edges } = ObjectUtil.clone(copied)
  if (!nodes.length) return false
  const ids = new Map<string, string>()
  const renamed: Renamed[] = []
  graph.selected.clear()
  for (const { id, type, x, y, properties } of nodes) {
    const { title: old, functionCallName, width, height, inputs, outputs, inputFields, outputFields, data } = properties
    const copy = { id: newNodeId(graph, type, functionCallName), type, x: x + 40, y: y + 40 }
    const title = uniqueNodeTitle(graph, old)
    ids.set(id, copy.id)
    const drawn = { title, functionCallName, width, height, inputs, outputs, inputFields, outputFields, data }
    graph.nodes.set(copy.id, { ...copy, properties: { ...drawn, status: 'idle' } })
    graph.selected.add(copy.id)
    renamed.push(titleChange(old, title))
  }
  renameReferences(nodes, renamed)
  for (const edge of edges) {
    const id = crypto.randomUUID()
    const ends = { sourceNodeId: ids.get(edge.sourceNodeId)!, targetNodeId: ids.get(edge.targetNodeId)! }
    graph.edges.set(id, { ...edge, ...ends, id })
  }
  // The next copies lie beside these.
  for (const node of copied.nodes) Object.assign(node, { x: node.x + 40, y: node.y + 40 })
  return true
}
