/** Whether a workflow can run, and if not, all the reasons. */
import { StringUtil } from '../lib/text'
import type { WorkflowDocument } from './document'
import { schedulerRegistry } from './schedulers'
import { buildAdjacency, getReachableNodeIds, hasCycle } from './walk'

/** Why nothing can run: the run has no beginning, or more than one. */
export function startProblem({ nodes }: WorkflowDocument) {
  const starts = nodes.filter(({ type }) => type === 'Start').length
  if (!starts) return '工作流必须至少有一个 Start 节点'
  if (starts > 1) return '工作流只能有一个 Start 节点'
}

/** Nodes that are never reached are not looked at. */
export async function validateWorkflow(document: WorkflowDocument): Promise<{ valid: boolean; errors: string[] }> {
  const errors: string[] = []
  const problem = startProblem(document)
  if (problem) errors.push(problem)

  const reachable = getReachableNodeIds(document)
  const adjacency = buildAdjacency(document)
  if (hasCycle(new Map([...reachable].map(id => [id, adjacency.get(id) ?? []])))) errors.push('工作流包含循环')

  for (const node of document.nodes.filter(({ id }) => reachable.has(id))) {
    const { type } = node
    const scheduler = schedulerRegistry[type]
    if (!scheduler) errors.push(StringUtil.replaceParam('未找到节点类型 {type} 的调度器', { type }))
    try {
      await scheduler?.check?.(node)
    } catch (error) {
      errors.push(
        StringUtil.replaceParam('节点 {title} 检查失败: {error}', {
          title: node.properties.title,
          error: String(error),
        }),
      )
    }
  }
  return { valid: !errors.length, errors }
}
