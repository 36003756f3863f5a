/** Whether a node's turn has come. */
import type { WorkflowDocument, WorkflowEdge, WorkflowNode } from './document'

/** It runs when all before it has ended and one way leads to it; when no way does, it is skipped. */
export function getNodeExecStatus({ nodes, edges }: WorkflowDocument, nodeId: string, finished: Set<string>) {
  const incoming = edges.filter(edge => edge.targetNodeId === nodeId && edge.sourceNodeId)
  if (!incoming.length) return { canExecute: true, shouldIgnore: false }
  const sources = new Map(nodes.map(node => [node.id, node]))
  const isWaiting = incoming.some(({ sourceNodeId }) => !finished.has(sourceNodeId))
  const ways = incoming.flatMap(edge => wayOf(edge, sources.get(edge.sourceNodeId)))
  const isTaken = ways.includes('success')
  return {
    canExecute: isTaken && !isWaiting && !ways.includes('idle'),
    shouldIgnore: !isWaiting && ways.every(way => way === 'success_ignore' || way === 'idle'),
  }
}

/** An IfElse node opens the way that it chose, whatever its own status. */
function wayOf({ sourceAnchorId }: WorkflowEdge, source?: WorkflowNode) {
  if (source?.type === 'IfElse')
    return source.properties.runData?.Next === sourceAnchorId ? 'success' : 'success_ignore'
  return source?.properties.status ?? []
}
