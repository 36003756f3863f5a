/*
 * Checks the operations on an open workflow: renaming with the references that follow, adding
 * nodes, listing what a node may refer to, resetting, and the way from a document to a graph and
 * back. Most tests start from a fresh `example`, so they can change its nodes freely. They set
 * properties on the nodes directly, call one operation, and read the result from the same node
 * objects.
 */
import { expect, test } from 'vitest'
import { newDocument, portsOf } from './document'
import * as open from './graph'

/** Start → 甲 → 乙, and 丙 beside them. */
function example() {
  const graph = open.openGraph(newDocument())
  const add = (type: string, title: string) => {
    // One field serves as input and output of each node. `addNode` clones it, so a value set on
    // one node's input shows up nowhere else.
    const output = { type: 'text' as const, name: 'Text' }
    return open.addNode(graph, { type, title, inputFields: [output], outputFields: [output] }, 400, 100)
  }
  const [first, second, aside] = [add('LLM', '甲(1)'), add('IfElse', '乙'), add('Variable', '丙')]
  const connect = (sourceNodeId: string, targetNodeId: string) => {
    const anchors = { sourceAnchorId: 'output_default', targetAnchorId: 'input_default' }
    const id = `${sourceNodeId}-${targetNodeId}`
    graph.edges.set(id, { id, type: 'default-edge', sourceNodeId, targetNodeId, ...anchors })
  }
  connect('start', first.id)
  connect(first.id, second.id)
  return { graph, first, second, aside, connect }
}

test('references follow a node that is renamed, wherever they are resolved', () => {
  const { graph, first, second, aside } = example()
  // The parentheses in the title and the `$&` are special in patterns and replacements, yet must
  // be taken literally. `${甲.Text}` names no node here and has to stay.
  second.properties.inputFields![0].value = ['${甲(1).Text} $& ${甲.Text}']
  // Within code only the reference in `${}` follows; the same words as bare text stay. The name of
  // a variable below is a reference as a whole, so it changes without `${}`.
  second.properties.data = { code: "'${甲(1).Text}' === '甲(1).Text'", type: 'code' }
  aside.properties.data = { variables: [{ name: '甲(1).Text', value: '${甲(1).Text}' }] }
  // A refused title changes nothing, so the third call still renames from 甲(1).
  expect(open.renameNode(graph, first.id, '乙')).toBe('节点名称不能重复')
  expect(open.renameNode(graph, first.id, '{a}')).toBe('节点名称不能包含 }')
  expect(open.renameNode(graph, first.id, '$&')).toBeUndefined()
  expect(second.properties.inputFields![0].value).toEqual(['${$&.Text} $& ${甲.Text}'])
  expect(second.properties.data.code).toBe("'${$&.Text}' === '甲(1).Text'")
  expect(aside.properties.data.variables).toEqual([{ name: '$&.Text', value: '${$&.Text}' }])
})

test('references to a node stay with it when another is renamed whose title it begins with', () => {
  const { graph, first, second, aside } = example()
  // The title 甲.5 begins with "甲.", just like a reference to a field of 甲. Replacing that
  // beginning blindly would turn `${甲.5.Text}` into `${丙.5.Text}`.
  first.properties.title = '甲.5'
  second.properties.inputFields![0].value = '${甲.5.Text} ${甲.Text}'
  aside.properties.title = '甲'
  open.renameNode(graph, aside.id, '丙')
  expect(second.properties.inputFields![0].value).toBe('${甲.5.Text} ${丙.Text}')
})

test('references follow a field that the workflow is given, and no other that begins like it', () => {
  const { graph, first, aside } = example()
  const start = graph.nodes.get('start')!
  // A field's name ends at a point or a closing brace: `a.length` follows the new name, while `ab`
  // is another field.
  first.properties.inputFields![0].value = '${开始.a} ${开始.a.length} ${开始.ab} 开始.a'
  aside.properties.data = { variables: [{ name: '开始.a', value: '' }] }
  open.renameStartField(graph, start, 'a', 'b')
  expect(first.properties.inputFields![0].value).toBe('${开始.b} ${开始.b.length} ${开始.ab} 开始.a')
  expect(aside.properties.data.variables[0].name).toBe('开始.b')
})

test('a new node gets a free title and an id of its own', () => {
  const { graph, first } = example()
  // Ids are built from type and time. Both LLM nodes may be added within the same millisecond, in
  // which case `newNodeId` counts on until the id is free.
  const again = open.addNode(graph, { type: 'LLM', title: '乙', inputFields: [], outputFields: [] }, 0, 0)
  expect(again.properties.title).toBe('乙(1)')
  expect(again.id).not.toBe(first.id)
})

test('a node is offered what stands before it, the nearest first', () => {
  const { graph, second, aside, connect } = example()
  connect(aside.id, second.id)
  // A Variable node offers the variables of its last run, with an empty `node`, and not its output
  // field Text. That is why `count` is expected without a title.
  aside.properties.runData = { variables: { count: 1 } }
  expect(open.listUpstreamVariables(graph, second.id)).toEqual([
    { node: '甲(1)', name: 'Text' },
    { node: '', name: 'count' },
  ])
})

test('a reset reaches all behind the node and nothing before it', () => {
  const { graph, first, second } = example()
  for (const { properties } of graph.nodes.values()) Object.assign(properties, { status: 'success', runData: { a: 1 } })
  open.resetNodeRunState(graph, first.id)
  // The order is that of adding: Start, 甲(1), 乙, 丙. Only the second and third lie on the way from
  // 甲(1) onwards.
  expect([...graph.nodes.values()].map(({ properties }) => properties.status)).toEqual([
    ...['success', 'idle', 'idle', 'success'],
  ])
  // Without `clearRunData` the run data outlives the reset, as it may tell of a task that can
  // still be used.
  expect(second.properties.runData).toEqual({ a: 1 })
})

test('what is open is stored as it came', () => {
  const { graph } = example()
  expect(open.toDocument(open.openGraph(open.toDocument(graph)))).toEqual(open.toDocument(graph))
})

test('a document of others opens, whatever it leaves empty', () => {
  const field = { type: 'file', name: 'Video', value: 'a.mp4', fileExtensions: null }
  // Null has to count as left out, and a width given as text has to become the number 300. The
  // height, which is absent, becomes 200.
  const empty = { inputs: null, outputs: null, outputFields: null, runData: null, data: null, width: '300' }
  const nodes = [
    { id: 'start', type: 'Start' },
    { id: 'a', type: 'LLM', properties: { ...empty, inputFields: [field] } },
  ]
  const edges = [{ sourceNodeId: 'start', targetNodeId: 'a' }, null]
  // The scale 0 lies below the least of 0.2 and is replaced by 1; the null entries among nodes and
  // edges are dropped.
  const graph = open.openGraph({ nodes: [...nodes, null], edges, viewScale: 0, viewPositionX: null } as never)
  expect(graph.view).toEqual({ x: 0, y: 0, scale: 1 })
  expect(graph.edges.size).toBe(1)
  expect(graph.nodes.get('a')!.properties).toEqual({
    title: 'a',
    width: 300,
    height: 200,
    ...portsOf('LLM'),
    inputFields: [{ type: 'file', name: 'Video', value: 'a.mp4' }],
  })
})
