/** Gives the nodes of a workflow places when it was written without any. */
import { nodeSize, type WorkflowEdge, type WorkflowNode } from './document'
import { buildAdjacency, walk } from './walk'

const { width, height } = nodeSize
const [gap, perRow] = [40, 5]

/** From the Start node downwards, each step of the way a layer. */
export function autoLayoutNodes(nodes: WorkflowNode[], edges: WorkflowEdge[]) {
  const adjacency = buildAdjacency({ nodes, edges })
  const led = new Set([...adjacency.values()].flat())
  const root = nodes.find(({ id, type }) => type === 'Start' || !led.has(id))
  const distances = root ? walk(root.id, adjacency) : new Map(nodes.map(({ id }) => [id, 0]))

  const layers: WorkflowNode[][] = []
  const byId = new Map(nodes.map(node => [node.id, node]))
  for (const [id, distance] of distances) if (byId.has(id)) (layers[distance] ??= []).push(byId.get(id)!)
  const apart = nodes.filter(({ id }) => !distances.has(id)).map(node => [node])

  let y = 100
  for (const layer of [...layers, ...apart])
    for (let first = 0; first < layer.length; first += perRow) {
      const row = layer.slice(first, first + perRow)
      row.forEach((node, place) => Object.assign(node, { x: 100 + place * (width + gap), y }))
      y += Math.max(height, ...row.map(({ properties }) => properties.height ?? height)) + gap
    }
  return nodes
}

const isAtOrigin = ({ x, y }: WorkflowNode) => !x && !y

/** A Start node that has a place keeps the others from none. */
export const lacksPlaces = (nodes: WorkflowNode[]) => {
  const asked = nodes.filter(node => node.type !== 'Start' || isAtOrigin(node))
  return asked.length > 0 && asked.every(isAtOrigin)
}
