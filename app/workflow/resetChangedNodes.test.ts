import { expect, test } from 'vitest'
import { compare, draw, variables } from './fixture'
import { openGraph, renameNode, renameStartField, toDocument } from './graph'
import { resetChangedNodes } from './resetChangedNodes'

test('who corrects what a workflow is given has only those nodes run anew that get it', () => {
  const asks = (value: unknown) => ({ type: 'LLM', inputFields: [{ type: 'json' as const, name: 'Prompt', value }] })
  const nodes = {
    text: asks('Hi ${start.Name}'),
    nested: asks({ a: ['@RAW(${start.Name})'] }),
    whole: asks('${start}'),
    condition: compare('${start.Name}', '==', '1'),
    variable: variables({ name: '${start.Name}' }),
    behind: asks('${name}'),
    other: asks('${start.Names}'),
    plain: asks('start.Name'),
  }
  const ways = Object.keys(nodes).map(id => (id === 'behind' ? 'variable behind' : `start ${id}`))
  const run = draw(nodes, ways.join(', '), { Name: 'a', Names: 'b' })
  for (const { properties } of run.nodes) properties.status = 'success'
  const graph = openGraph(run)
  const start = graph.nodes.get('start')!
  const [name, names] = start.properties.inputFields!
  renameNode(graph, 'start', 'begin')
  renameStartField(graph, start, 'Names', 'Others')
  names.name = 'Others'
  name.value = 'b'
  const { nodes: now } = resetChangedNodes(toDocument(graph), run)
  const kept = now.filter(({ properties }) => properties.status === 'success').map(({ id }) => id)
  expect(kept).toEqual(['other', 'plain'])
})

test('a node that was to run anew does so in the next run if the last one ended before it', () => {
  const [run, shown] = (['idle', 'success'] as const).map(status =>
    draw({ node: { type: 'LLM', status } }, 'start node'),
  )
  expect(resetChangedNodes(shown, run).nodes[1].properties.status).toBe('idle')
})
