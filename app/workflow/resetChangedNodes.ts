/** When a run goes on, the nodes that the user has changed since run anew. */
import { isRecord } from '../../contract/data'
import { ObjectUtil } from '../lib/object'
import { completeDocument, type WorkflowDocument } from './document'
import { renameReferences, titleChange } from './renameReferences'
import { neverRan } from './runState'
import { buildAdjacency, walk } from './walk'

/** Makes the changed nodes, and all behind them, look as if they had never run. */
export function resetChangedNodes(document: WorkflowDocument, run: WorkflowDocument) {
  const before = askedOf(withTitlesOf(document, completeDocument(ObjectUtil.clone(run))))
  const changed = [...askedOf(document)].filter(([id, asked]) => asked !== before.get(id))
  const adjacency = buildAdjacency(document)
  const anew = new Set(changed.flatMap(([id]) => [...walk(id, adjacency).keys()]))
  for (const node of document.nodes) if (anew.has(node.id)) Object.assign(node.properties, neverRan(node))
  return document
}

/** A new title alone changes nothing of what a node does, nor of what those behind it are given. */
function withTitlesOf({ nodes }: WorkflowDocument, run: WorkflowDocument) {
  const titles = new Map(nodes.map(({ id, properties }) => [id, properties.title]))
  const renamed = run.nodes.flatMap(({ id, properties: { title: old } }) => {
    const title = titles.get(id) ?? old
    return title === old ? [] : [titleChange(old, title)]
  })
  renameReferences(run.nodes, renamed)
  return run
}

/** What each node is asked for, by its id. */
const askedOf = ({ nodes, edges }: WorkflowDocument) =>
  new Map(
    nodes.map(({ id, properties: { inputFields = [], data = {} } }) => {
      const inputs = inputFields.map(({ name, value = '', defaultValue = '' }) => [name, value, defaultValue])
      const ways = edges.filter(({ targetNodeId }) => targetNodeId === id)
      const from = ways.map(({ sourceNodeId, sourceAnchorId }) => `${sourceNodeId} ${sourceAnchorId}`).sort()
      return [id, toText({ inputs, data, from })]
    }),
  )

/** The same for the same values, whatever the order of their keys. */
const toText = (value: unknown) =>
  JSON.stringify(value, (_, part) => (isRecord(part) ? Object.fromEntries(Object.entries(part).sort()) : part))
