/** Goes back and forth through what the user has drawn. What runs have left at the nodes stays as it is. */
import { ObjectUtil } from '../../lib/object'
import type { WorkflowEdge, WorkflowNode } from '../document'
import type { Graph } from '../graph'

interface Drawn {
  nodes: (Pick<WorkflowNode, 'id' | 'x'> & {
    /** Of the node's height, which follows what it shows. */
    middle: number
    properties: Partial<WorkflowNode['properties']>
  })[]
  edges: WorkflowEdge[]
}

/** All that the user has drawn, as a text. What runs have left and how high nodes are is not in it. */
export function drawnIn({ nodes, edges }: Graph) {
  const drawn: Drawn = { nodes: [], edges: [...edges.values()] }
  for (const { id, x, y, properties } of nodes.values()) {
    const { title, inputFields, data, height } = properties
    drawn.nodes.push({ id, x, middle: y + height / 2, properties: { title, inputFields, data } })
  }
  return JSON.stringify(drawn)
}

/** While the user types or drags, a step waits until the hand rests that long, in milliseconds. */
const rest = 400

export function createHistory(graph: Graph) {
  /** Also those that are deleted, with all that they hold. */
  const known = new Map<string, WorkflowNode>()
  const past: string[] = []
  const future: string[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  let present = read()

  function read() {
    for (const node of graph.nodes.values()) known.set(node.id, node)
    return drawnIn(graph)
  }

  function write(text: string) {
    const { nodes, edges }: Drawn = JSON.parse(text)
    graph.nodes.clear()
    graph.edges.clear()
    for (const { id, x, middle, properties } of nodes) {
      const node = known.get(id)!
      Object.assign(node, { x, y: middle - node.properties.height / 2 })
      const { title, inputFields, data } = properties
      Object.assign(node.properties, { title, inputFields, data })
      // What a workflow is given is what its Start node hands on.
      if (node.type === 'Start') node.properties.outputFields = ObjectUtil.clone(inputFields)
      graph.nodes.set(id, node)
    }
    for (const edge of edges) graph.edges.set(edge.id, edge)
    for (const id of graph.selected) if (!graph.nodes.has(id) && !graph.edges.has(id)) graph.selected.delete(id)
    present = text
  }

  function keep() {
    clearTimeout(timer)
    const now = read()
    if (now === present) return
    past.push(present)
    future.length = 0
    present = now
  }

  function go(from: string[], to: string[]) {
    keep()
    const text = from.pop()
    if (text === undefined) return false
    to.push(present)
    write(text)
    return true
  }

  return {
    /** To be called after every change. */
    note() {
      clearTimeout(timer)
      timer = setTimeout(keep, rest)
    },
    /** Both say whether there was a step. */
    undo: () => go(past, future),
    redo: () => go(future, past),
    end: () => clearTimeout(timer),
  }
}
