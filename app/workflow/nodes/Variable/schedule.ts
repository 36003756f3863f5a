/** Gives values names of their own, for all nodes behind it. */
import { resolveVariables } from '../../reference'
import type { NodeScheduler } from '../../scheduler'

export interface VariableRow {
  /** "a.b" sets b within a. */
  name: string
  value: string
}

export const variableScheduler: NodeScheduler = {
  references: ['variables'],
  run(_context, { node, variables }) {
    const rows: VariableRow[] = node.properties.data?.variables ?? []
    if (!rows.length) return { status: 'error', statusMsg: '变量路径未配置', runOutputs: {} }
    const values = rows.map(({ name, value }) => [name, resolveVariables(value, variables)])
    return { status: 'success', runOutputs: {}, runData: { variables: Object.fromEntries(values) } }
  },
}
