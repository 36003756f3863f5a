/*
 * Checks copying, undoing, joining and laying out nodes on small documents drawn in memory. Most
 * tests open theirs as a graph, which the editing functions change in place, and then read titles,
 * field values and edge counts back from it. The clipboard belongs to its module, so one graph can
 * paste what another copied.
 */
import '../../../test/mapi'
import { expect, test } from 'vitest'
import { draw, variables } from '../fixture'
import { deleteNode, openGraph, renameNode, type Graph } from '../graph'
import { autoLayoutNodes } from '../layout'
import { copySelected, paste } from './clipboard'
import { connect } from './connect'
import { createHistory } from './history'

const file = { type: 'file' as const, name: 'Video', fileExtensions: ['mp4'] }
/**
 * Takes and makes the same kind of file, so tools can be chained. An empty `value` counts as a
 * lacking file, which `connect` may fill in.
 */
const tool = (value = '') => ({ type: 'FunctionCall', inputFields: [{ ...file, value }], outputFields: [file] })
const titles = ({ nodes }: Graph) => [...nodes.values()].map(({ properties }) => properties.title)
const valueOf = ({ nodes }: Graph, title: string) =>
  [...nodes.values()].find(({ properties }) => properties.title === title)!.properties.inputFields![0].value

test('pasted nodes belong together as their originals do, and have never run', () => {
  const graph = openGraph(draw({ a: tool(), 'a(1)': tool('${a.Video}'), b: tool('${a(1).Video}') }, 'start a a(1) b'))
  for (const { id, properties } of graph.nodes.values()) {
    Object.assign(properties, { status: 'success', runData: { taskId: 1 } })
    graph.selected.add(id)
  }
  copySelected(graph)
  const other = openGraph(draw({ a: tool() }, 'start a'))
  paste(other)
  expect(titles(other)).toEqual(['start', 'a', 'a(1)', 'a(1)(1)', 'b'])
  // The copy of `a` became `a(1)`, and that of `a(1)` became `a(1)(1)`. Both changes must apply at
  // once: one after the other would turn `${a.Video}` into `${a(1)(1).Video}`.
  expect([valueOf(other, 'a(1)(1)'), valueOf(other, 'b')]).toEqual(['${a(1).Video}', '${a(1)(1).Video}'])
  // One edge was here and two came along; `start a` did not, because Start is left out even when
  // selected.
  expect(other.edges.size).toBe(3)
  const [, , copy] = other.nodes.values()
  expect([copy.properties.status, copy.properties.runData]).toEqual(['idle', undefined])
})

test('a step back restores what was drawn and keeps what runs have left', () => {
  const graph = openGraph(draw({ a: tool(), b: variables({ n: '1' }) }, 'start a b'))
  const history = createHistory(graph)
  const [, a] = graph.nodes.values()
  renameNode(graph, a.id, 'c')
  history.note()
  Object.assign(a.properties, { status: 'success', runData: { taskId: 7 } })
  // `undo` first records the pending change itself, so nothing has to wait for the 400 ms of
  // `note`.
  expect(history.undo()).toBe(true)
  expect(titles(graph)).toEqual(['start', 'a', 'b'])
  expect(graph.nodes.get(a.id)!.properties).toMatchObject({ status: 'success', runData: { taskId: 7 } })
  expect(history.undo()).toBe(false)

  deleteNode(graph, a.id)
  history.note()
  history.undo()
  expect([titles(graph), graph.edges.size]).toEqual([['start', 'a', 'b'], 2])
  // The text of a step holds no run data. It is back because the history keeps the deleted node
  // object itself.
  expect(graph.nodes.get(a.id)!.properties.runData).toEqual({ taskId: 7 })
  expect(history.redo()).toBe(true)
  expect([titles(graph), graph.edges.size]).toEqual([['start', 'b'], 0])
  history.end()
})

test('a node that lacks a file takes the one that is led to it', () => {
  const sound = { ...file, name: 'Audio', fileExtensions: ['mp3'] }
  const merge = {
    type: 'FunctionCall',
    inputFields: [sound, { ...file, value: '' }, { ...file, name: 'To' }],
    outputFields: [file],
  }
  const graph = openGraph(draw({ a: tool('/a.mp4'), b: merge, c: tool('/c.mp4') }, 'start a'))
  const lead = (sourceNodeId: string, targetNodeId: string) =>
    connect(graph, { sourceNodeId, targetNodeId, sourceAnchorId: 'output_default', targetAnchorId: 'input_default' })
  lead('a', 'b')
  lead('a', 'b')
  lead('a', 'c')
  const given = graph.nodes.get('b')!.properties.inputFields!.map(({ value }) => value)
  // The mp3 field does not accept an mp4, the second field is the first that does, and `To` stays
  // empty because one file fills one field.
  expect(given).toEqual([undefined, '${a.Video}', undefined])
  expect(valueOf(graph, 'c')).toBe('/c.mp4')
  expect(graph.edges.size).toBe(3)
})

test('nodes without places stand in layers, five in a row, those that nothing leads to below', () => {
  const names = 'abcdefg'.split('')
  const nodes = Object.fromEntries([...names, 'apart'].map(name => [name, tool()]))
  const document = draw(nodes, names.map(name => `start ${name}`).join(', '))
  const places = autoLayoutNodes(document.nodes, document.edges).map(({ x, y }) => [x, y])
  const row = (y: number, count: number) => Array.from({ length: count }, (_, place) => [100 + 280 * place, y])
  // The seven nodes behind Start fill rows of five and two, at 340 and 580; `apart` follows alone
  // at 820.
  expect(places).toEqual([...row(100, 1), ...row(340, 5), ...row(580, 2), ...row(820, 1)])
})
