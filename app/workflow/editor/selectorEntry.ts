/** What can be added to a workflow: the own kinds of node, then every tool and model function. */
import { translate, translateText } from '../../lang'
import { builtinNodeDefinitions } from '../definitions'
import { nodeSize, type NodeField } from '../document'
import { functionCallColor, functionCallRegistry } from '../functions'
import { addNode, type Graph } from '../graph'

export interface SelectorEntry {
  type: string
  /** The function's, or the type once more. */
  name: string
  title: string
  description: string
  icon: string
  color: string
  inputFields: NodeField[]
  outputFields: NodeField[]
}

/** A workflow has its Start node already. */
const isOffered = ({ type }: { type: string }) => type !== 'Start' && type !== 'FunctionCall'

export function selectorEntries(): SelectorEntry[] {
  const own = builtinNodeDefinitions.filter(isOffered).map(definition => ({ ...definition, name: definition.type }))
  const functions = functionCallRegistry.map(definition => ({
    ...definition,
    type: 'FunctionCall',
    color: functionCallColor(definition.name),
  }))
  return [...own, ...functions].map(entry => ({
    ...entry,
    title: translateText(entry.title),
    description: translate(entry.description),
  }))
}

/** The new node lies under the middle of the window, beside one that lies there already. */
export function addEntry(graph: Graph, entry: SelectorEntry) {
  const { x: left, y: top, scale } = graph.view
  const middle = { x: (innerWidth / 2 - left) / scale, y: (innerHeight / 2 - top) / scale }
  const isTaken = () =>
    [...graph.nodes.values()].some(
      ({ x, y, properties }) =>
        Math.abs(x + properties.width / 2 - middle.x) < 20 && Math.abs(y + properties.height / 2 - middle.y) < 20,
    )
  while (isTaken()) {
    middle.x += 40
    middle.y += 40
  }
  return addNode(graph, entry, middle.x - nodeSize.width / 2, middle.y - nodeSize.height / 2)
}
