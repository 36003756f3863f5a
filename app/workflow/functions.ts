/** The tools and model functions that can be nodes. */
import { allAppList } from '../tool/catalogue'
import type { FunctionCallDefinition } from './definition'
import type { WorkflowNode } from './document'

export const functionCallRegistry: FunctionCallDefinition[] = allAppList
  .flatMap(({ node }) => node ?? [])
  .sort((one, other) => (one.name < other.name ? -1 : 1))

/** Of a FunctionCall node, if its function is known here. */
export const functionOf = ({ properties }: WorkflowNode) =>
  functionCallRegistry.find(({ name }) => name === properties.functionCallName)

const palette =
  '#3b82f6 #ef4444 #f59e0b #10b981 #8b5cf6 #ec4899 #06b6d4 #f97316 #84cc16 #e11d48 #6366f1 #0ea5e9 #14b8a6 #a855f7 #22c55e #fb923c'

/** Each function has its colour, the same wherever it is shown. */
export function functionCallColor(name: string) {
  let hash = 0
  for (let i = 0; i < name.length; i++) hash = (Math.imul(hash, 31) + name.charCodeAt(i)) | 0
  return palette.split(' ')[Math.abs(hash) % 16]
}
