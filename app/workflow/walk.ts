/** Ways through a workflow: what leads to a node, what a node leads to, and whether it goes round in circles. */
import type { WorkflowDocument, WorkflowEdge } from './document'

type Ends = Pick<WorkflowEdge, 'sourceNodeId' | 'targetNodeId'>
type Adjacency = Map<string, string[]>

function connect(nodes: Iterable<{ id: string }>, pairs: [from: string, to: string][]): Adjacency {
  const map: Adjacency = new Map()
  for (const { id } of nodes) map.set(id, [])
  for (const [from, to] of pairs) if (from && to) map.get(from)?.push(to)
  return map
}

/** From every node to those that its edges lead to. */
export const buildAdjacency = ({ nodes, edges }: { nodes: Iterable<{ id: string }>; edges: Iterable<Ends> }) =>
  connect(
    nodes,
    [...edges].map(edge => [edge.sourceNodeId, edge.targetNodeId]),
  )

/** From every node to those that lead to it. */
export const buildReverseAdjacency = ({ nodes, edges }: { nodes: Iterable<{ id: string }>; edges: Iterable<Ends> }) =>
  connect(
    nodes,
    [...edges].map(edge => [edge.targetNodeId, edge.sourceNodeId]),
  )

/** All that can be reached, nearest first, each with its distance. The start itself has the distance 0. */
export function walk(start: string, map: Adjacency): Map<string, number> {
  const found = new Map([[start, 0]])
  for (const [id, distance] of found)
    for (const next of map.get(id) ?? []) if (!found.has(next)) found.set(next, distance + 1)
  return found
}

/** The Start node and all behind it; nothing unless there is exactly one. */
export function getReachableNodeIds(document: WorkflowDocument): Set<string> {
  const [start, another] = document.nodes.filter(({ type }) => type === 'Start')
  return new Set(start && !another ? walk(start.id, buildAdjacency(document)).keys() : [])
}

/** The node itself and all that lead to it. */
export const getAncestorIds = (document: WorkflowDocument, nodeId: string) =>
  new Set(walk(nodeId, buildReverseAdjacency(document)).keys())

export const getParentNodeIds = ({ edges }: WorkflowDocument, nodeId: string) =>
  edges.filter(edge => edge.targetNodeId === nodeId && edge.sourceNodeId).map(edge => edge.sourceNodeId)

export function hasCycle(map: Adjacency) {
  const done = new Set<string>()
  const path = new Set<string>()
  function visit(id: string): boolean {
    if (path.has(id)) return true
    if (done.has(id)) return false
    done.add(id)
    path.add(id)
    const found = (map.get(id) ?? []).some(visit)
    path.delete(id)
    return found
  }
  return [...map.keys()].some(visit)
}
