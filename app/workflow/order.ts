/** The order in which the nodes of a run have their turn: each once, when the nodes before it have ended. */
import type { WorkflowDocument, WorkflowNode } from './document'
import { getNodeExecStatus } from './readiness'

/** Says which node has its turn next. Nodes that are not `executable` never have one. */
export function createOrder(document: WorkflowDocument, executable: Set<string>) {
  const queue: string[] = []
  const queued = new Set<string>()
  const finished = new Set<string>()
  const deferrals = new Map<string, number>()

  function add(id: string) {
    if (!executable.has(id) || queued.has(id)) return
    queued.add(id)
    queue.push(id)
  }

  return {
    add,
    next: () => queue.shift(),
    readiness: ({ id }: WorkflowNode) => getNodeExecStatus(document, id, finished),

    /** The nodes behind it may have their turn. */
    pass({ id, properties }: WorkflowNode) {
      finished.add(id)
      for (const output of properties.outputs ?? [])
        for (const { sourceNodeId, sourceAnchorId, targetNodeId } of document.edges)
          if (sourceNodeId === id && sourceAnchorId === output.id) add(targetNodeId)
    },

    /** Answers why it would wait for ever, if so: nobody else is left, or all others have had their turn. */
    postpone({ id }: WorkflowNode): 'alone' | 'stuck' | undefined {
      if (!queue.length) return 'alone'
      const times = (deferrals.get(id) ?? 0) + 1
      deferrals.set(id, times)
      if (times > document.nodes.length) return 'stuck'
      queue.push(id)
    },
  }
}
