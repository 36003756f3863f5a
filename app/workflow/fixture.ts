/** Workflows for tests, in a few words. */
import type { NodeProperties, WorkflowDocument } from './document'

type Drawn = Partial<NodeProperties> & { type: string }

/**
 * Each node by its title, which is its id too; a Start node is added. `ways` such as "start a b, a/else c" names nodes
 * that follow each other; "/else" leaves an IfElse node by its other output.
 */
export function draw(nodes: Record<string, Drawn>, ways: string, startFields: Record<string, unknown> = {}) {
  const outputs = ['output_default', 'output_else'].map(id => ({ id, type: 'any' as const }))
  const fields = Object.entries(startFields).map(([name, value]) => ({ type: 'text' as const, name, value }))
  const start = { type: 'Start', inputFields: fields, outputFields: fields }
  const links = ways.split(', ').flatMap(way => {
    const ids = way.split(' ')
    return ids.slice(1).map((id, i) => [ids[i], id])
  })
  return {
    status: 'idle',
    nodes: Object.entries<Drawn>({ start, ...nodes }).map(([id, { type, ...properties }]) => ({
      id,
      type,
      x: 0,
      y: 0,
      properties: { width: 240, height: 200, title: id, status: 'idle', outputs, ...properties },
    })),
    edges: links.map(([from, targetNodeId], index) => {
      const [sourceNodeId, way = 'default'] = from.split('/')
      const anchors = { sourceAnchorId: `output_${way}`, targetAnchorId: 'input_default' }
      return { id: String(index), type: 'default-edge', sourceNodeId, targetNodeId, ...anchors }
    }),
  } as WorkflowDocument
}

/** Sets variables: "name" to its value. */
export const variables = (values: Record<string, string>): Drawn => ({
  type: 'Variable',
  data: { variables: Object.entries(values).map(([name, value]) => ({ name, value })) },
})

export const compare = (value1: string, operator: string, value2: string): Drawn => ({
  type: 'IfElse',
  data: { type: 'simple', value1, operator, value2 },
})
