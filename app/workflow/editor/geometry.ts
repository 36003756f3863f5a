/** Where things lie on the canvas, in its own units: at a scale of 1 they are pixels. */
import type { WorkflowNode } from '../document'
import { isScale, scales, type Graph } from '../graph'

export interface Point {
  x: number
  y: number
}

const firstPort = 20
const portDistance = 24

/** A port lies on the node's edge: inputs at the left, outputs at the right. */
export function portAt({ x, y, properties }: WorkflowNode, port: string): Point {
  const { width, inputs = [], outputs = [] } = properties
  const isInput = port.includes('input_')
  const place = (isInput ? inputs : outputs).findIndex(({ id }) => id === port)
  return { x: isInput ? x : x + width, y: y + firstPort + portDistance * Math.max(0, place) }
}

/** The path of an edge. One that leads back leaves at the right all the same, and arrives from the left. */
export function curve(from: Point, to: Point) {
  const back = from.x + 10 - to.x
  const bend = back > 0 ? Math.min(500, 5 * back) : 0
  const middle = (from.x + to.x) / 2
  return `M${from.x} ${from.y} C${middle + bend} ${from.y} ${middle - bend} ${to.y} ${to.x} ${to.y}`
}

/** The given point of the canvas element stays where it is; by default that where the nodes' coordinates begin. */
export function zoom({ view }: Graph, scale: number, { x, y }: Point = view) {
  if (!isScale(scale)) return
  const by = scale / view.scale
  Object.assign(view, { scale, x: x - (x - view.x) * by, y: y - (y - view.y) * by })
}

/** Shows all nodes in an area of the given size. */
export function fitView({ nodes, view }: Graph, width: number, height: number) {
  const margin = 20
  const boxes = [...nodes.values()].map(({ x, y, properties }) => [x, y, x + properties.width, y + properties.height])
  if (!boxes.length) return
  const [left, top] = [0, 1].map(side => Math.min(...boxes.map(box => box[side])))
  const [right, bottom] = [2, 3].map(side => Math.max(...boxes.map(box => box[side])))
  const wanted = Math.min((width - 2 * margin) / (right - left), (height - 2 * margin) / (bottom - top))
  const scale = Math.min(scales.most, Math.max(scales.least, wanted))
  Object.assign(view, {
    scale,
    x: (width - (left + right) * scale) / 2,
    y: (height - (top + bottom) * scale) / 2,
  })
}

/** As high as what it shows. Its middle stays where it is. */
export function setHeight(node: WorkflowNode, height: number) {
  node.y += (node.properties.height - height) / 2
  node.properties.height = height
}
