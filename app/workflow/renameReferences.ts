/** References to a node, or to what a workflow is given, follow a new name. */
import type { WorkflowNode } from './document'
import { rewriteNodeReferences } from './reference'
import { schedulerRegistry } from './schedulers'

/** What references begin with, and what takes its place. Both end with the "." or "}" behind a name. */
export interface Renamed {
  old: string
  now: string
}

export const titleChange = (old: string, title: string): Renamed => ({ old: `${old}.`, now: `${title}.` })

/** All at once, over temporary names: the new name of one node may be the old one of another. */
export function renameReferences(nodes: Iterable<WorkflowNode>, renamed: Renamed[]) {
  const all = [...nodes]
  const ways = [...renamed, ...namesakes(all, renamed)]
    .sort((one, other) => other.old.length - one.old.length)
    .map(({ old, now }) => ({ old, between: crypto.randomUUID() + old.at(-1), now }))
  for (const node of all) {
    for (const { old, between } of ways) renameIn(node, old, between)
    for (const { between, now } of ways) renameIn(node, between, now)
  }
}

/** A title may have points: "${Take 1.5.Text}" is no reference to "Take 1", and keeps its name. */
const namesakes = (nodes: WorkflowNode[], renamed: Renamed[]) =>
  nodes
    .map(({ properties: { title } }) => titleChange(title, title))
    .filter(({ old }) => renamed.some(one => old.startsWith(one.old)) && renamed.every(one => one.old !== old))

function renameIn({ type, properties }: WorkflowNode, old: string, now: string) {
  const rename = <T>(value: T): T => rewriteNodeReferences(value, old, now)
  for (const field of properties.inputFields ?? []) field.value = rename(field.value)
  const { data } = properties
  if (!data) return
  for (const name of schedulerRegistry[type]?.references ?? []) if (name in data) data[name] = rename(data[name])
  // A variable "title.name" takes the place of the node's output.
  if (type !== 'Variable') return
  for (const row of data.variables ?? []) if (row.name) row.name = rename(`\${${row.name}}`).slice(2, -1)
}
