/** A drawing that was changed and not saved waits for its user, who may leave the editor at any moment. */
import { StorageUtil } from '../lib/pageStorage'
import type { WorkflowDocument } from './document'
import { drawnIn } from './editor/history'
import { openGraph, toDocument, type Graph } from './graph'
import { neverRan } from './runState'

/** Of the workflow with that id; 0 is a new one. */
const keyOf = (workflowId: number) => `Workflow.draft.${workflowId}`

function read(workflowId: number) {
  const draft = StorageUtil.getObject<WorkflowDocument>(keyOf(workflowId))
  return Array.isArray(draft.nodes) ? draft : undefined
}
export const hasDraft = (workflowId: number) => !!read(workflowId)
export const removeDraft = (workflowId: number) => StorageUtil.remove(keyOf(workflowId))

export function createDraft() {
  let saved = ''
  return {
    /** Answers the draft of a workflow that is stored as this document, if there is one. */
    open(workflowId: number, document: WorkflowDocument) {
      saved = drawnIn(openGraph(document))
      return read(workflowId)
    },
    /** To be called after every change. */
    keep(workflowId: number, graph: Graph) {
      if (drawnIn(graph) === saved) removeDraft(workflowId)
      else StorageUtil.set(keyOf(workflowId), withoutRun(graph))
    },
    /** `drawn` was saved, and the user may have drawn on meanwhile. */
    saved(workflowId: number, drawn: string, graph: Graph) {
      saved = drawn
      this.keep(workflowId, graph)
    },
  }
}

/** What runs have made is kept with them, and may be more than the drafts of a page have room for. */
export function withoutRun(graph: Graph) {
  const nodes = [...graph.nodes].map(
    ([id, node]) => [id, { ...node, properties: { ...node.properties, ...neverRan(node) } }] as const,
  )
  return toDocument({ ...graph, nodes: new Map(nodes) })
}
