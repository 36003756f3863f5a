/**
 * The workflow that is open in the editor, and what can be done to it. It is plain data: the editor makes it reactive
 * and draws it.
 */
import type { InjectionKey } from 'vue'
import { numberOf } from '../../contract/data'
import { ObjectUtil } from '../lib/object'
import {
  completeDocument,
  nodeSize,
  portsOf,
  type NodeField,
  type NodeProperties,
  type WorkflowDocument,
  type WorkflowEdge,
  type WorkflowNode,
} from './document'
import { autoLayoutNodes, lacksPlaces } from './layout'
import { renameReferences, titleChange } from './renameReferences'
import { neverRan } from './runState'
import { buildAdjacency, buildReverseAdjacency, walk } from './walk'

export interface Graph {
  status: WorkflowDocument['status']
  /** In the order in which they are stored and run through. */
  nodes: Map<string, WorkflowNode>
  edges: Map<string, WorkflowEdge>
  /** Ids of nodes and edges. */
  selected: Set<string>
  view: { x: number; y: number; scale: number }
}

export const scales = { least: 0.2, most: 16 }
export const isScale = (scale: number) => scale >= scales.least && scale <= scales.most

/** The editor provides its graph to all that it shows. */
export const graphKey: InjectionKey<Graph> = Symbol('graph')

/** The graph holds a copy of the document. Edges without both of their nodes are left out. */
export function openGraph(document: WorkflowDocument): Graph {
  const { status = 'idle', nodes, edges, ...view } = completeDocument(ObjectUtil.clone(document))
  const [viewX, viewY, scale] = [view.viewPositionX, view.viewPositionY, view.viewScale].map(numberOf)
  for (const node of nodes) {
    const { width, height } = node.properties
    Object.assign(node, { x: numberOf(node.x) ?? 0, y: numberOf(node.y) ?? 0 })
    Object.assign(node.properties, {
      width: numberOf(width) ?? nodeSize.width,
      height: numberOf(height) ?? nodeSize.height,
    })
  }
  if (lacksPlaces(nodes)) autoLayoutNodes(nodes, edges)
  const known = new Map(nodes.map(node => [node.id, node]))
  return {
    status,
    nodes: known,
    edges: new Map(
      edges.filter(edge => known.has(edge.sourceNodeId) && known.has(edge.targetNodeId)).map(edge => [edge.id, edge]),
    ),
    selected: new Set(),
    view: { x: viewX ?? 0, y: viewY ?? 0, scale: scale && isScale(scale) ? scale : 1 },
  }
}

const stored =
  'width height title icon inputs outputs runData inputFields outputFields status statusMsg runInputs runOutputs data functionCallName'

/** A copy of what is open, as it is stored. */
export function toDocument({ status, nodes, edges, view }: Graph): WorkflowDocument {
  const keep = <T extends object>(from: T, names: string) =>
    Object.fromEntries(names.split(' ').map(name => [name, from[name as keyof T]])) as T
  return ObjectUtil.clone({
    status,
    nodes: [...nodes.values()].map(node => ({
      ...keep(node, 'id type x y'),
      properties: keep(node.properties, stored),
    })),
    edges: [...edges.values()].map(edge =>
      keep(edge, 'id type sourceNodeId targetNodeId sourceAnchorId targetAnchorId'),
    ),
    viewPositionX: view.x,
    viewPositionY: view.y,
    viewScale: view.scale,
  })
}

/** Replaces the given properties; a given `data` replaces the whole `data`. */
export function mergeNodeProperties({ nodes }: Graph, nodeId: string, properties: Partial<NodeProperties>) {
  const node = nodes.get(nodeId)
  if (node) Object.assign(node.properties, properties)
}

const titlesOf = ({ nodes }: Graph) => new Map([...nodes.values()].map(node => [node.properties.title, node.id]))

/** The title itself, or with the first free number behind it. */
export function uniqueNodeTitle(graph: Graph, title: string) {
  const taken = titlesOf(graph)
  if (!title || !taken.has(title)) return title
  let number = 1
  while (taken.has(`${title}(${number})`)) number++
  return `${title}(${number})`
}

function isNodeTitleAvailable(graph: Graph, nodeId: string, title: string) {
  const owner = title && titlesOf(graph).get(title)
  return !owner || owner === nodeId
}

interface NewNode {
  type: string
  /** The function of a FunctionCall node. */
  name?: string
  title: string
  inputFields: NodeField[]
  outputFields: NodeField[]
}

/** With all edges to and from it. */
export function deleteNode({ nodes, edges }: Graph, nodeId: string) {
  const properties = nodes.get(nodeId)?.properties
  // Should it be brought back after the run, nobody would tell it that the run is over.
  if (properties?.status === 'running') properties.status = 'idle'
  nodes.delete(nodeId)
  for (const { id, sourceNodeId, targetNodeId } of edges.values())
    if (nodeId === sourceNodeId || nodeId === targetNodeId) edges.delete(id)
}

export function newNodeId({ nodes }: Graph, type: string, name = type) {
  const stem = name === type ? type : `${type}.${name}`
  let time = Date.now()
  while (nodes.has(`${stem}.${time}`)) time++
  return `${stem}.${time}`
}

/** Adds a node with its corner at the given point. Its title gets a number when it is taken. */
export function addNode(graph: Graph, { type, name = type, title, ...fields }: NewNode, x: number, y: number) {
  const id = newNodeId(graph, type, name)
  graph.nodes.set(id, {
    id,
    type,
    x,
    y,
    properties: {
      ...nodeSize,
      title: uniqueNodeTitle(graph, title),
      ...portsOf(type),
      inputFields: fields.inputFields.map(newField),
      outputFields: fields.outputFields.map(newField),
      functionCallName: name,
      status: 'idle',
    },
  })
  return graph.nodes.get(id)!
}

function newField(field: NodeField): NodeField {
  const empty = () => (field.type === 'files' ? [] : field.type === 'json' ? {} : '')
  const blank = { value: empty(), defaultValue: empty(), placeholder: '', fileExtensions: [], selectOptions: [] }
  return ObjectUtil.clone({ ...blank, ...field })
}

/** Answers why the node cannot have the title, or nothing. References to its outputs follow. */
export function renameNode(graph: Graph, nodeId: string, title: string): string | undefined {
  const node = graph.nodes.get(nodeId)
  if (!node) return '节点不存在'
  const old = node.properties.title
  if (title === old) return
  // References could not name it.
  if (!title) return '不能为空'
  if (title.includes('}')) return '节点名称不能包含 }'
  if (!isNodeTitleAvailable(graph, nodeId, title)) return '节点名称不能重复'
  node.properties.title = title
  renameReferences(graph.nodes.values(), [titleChange(old, title)])
}

/** References to what a workflow is given follow the new name of its field. */
export function renameStartField({ nodes }: Graph, { properties: { title } }: WorkflowNode, old: string, name: string) {
  const ends = ['.', '}']
  renameReferences(
    nodes.values(),
    ends.map(end => ({ old: `${title}.${old}${end}`, now: `${title}.${name}${end}` })),
  )
}

/** All behind the node, the nearest first. */
function getDescendantIds({ nodes, edges }: Graph, nodeId: string) {
  const [, ...found] = walk(nodeId, buildAdjacency({ nodes: nodes.values(), edges: edges.values() })).keys()
  return found
}

/** Makes the node and all behind it look as if they had never run. `runData` tells of a task that can still be used. */
export function resetNodeRunState(graph: Graph, nodeId: string, { clearRunData = false } = {}) {
  for (const id of [nodeId, ...getDescendantIds(graph, nodeId)]) {
    const { runData, ...state } = neverRan(graph.nodes.get(id)!)
    mergeNodeProperties(graph, id, clearRunData ? { ...state, runData } : state)
  }
}

/** What a node may refer to, the nearest first: "${node.name}", or "${name}" when `node` is empty. */
export function listUpstreamVariables({ nodes, edges }: Graph, nodeId: string): { node: string; name: string }[] {
  if (nodeId === 'start') return []
  const [, ...ancestors] = walk(nodeId, buildReverseAdjacency({ nodes: nodes.values(), edges: edges.values() })).keys()
  return ancestors.flatMap(id => {
    const { type, properties } = nodes.get(id)!
    if (type === 'Variable') return Object.keys(properties.runData?.variables ?? {}).map(name => ({ node: '', name }))
    return (properties.outputFields ?? []).map(({ name }) => ({ node: properties.title, name }))
  })
}
