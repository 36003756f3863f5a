/**
 * Runs a workflow from its Start node on, one node after another. It changes the document that it is given and tells of
 * every change; who calls it stores them.
 */
import type { WorkflowDocument } from './document'
import type { WorkflowEngineOptions } from './listener'
import { createOrder } from './order'
import { createReport, type Report } from './report'
import { neverRan } from './runState'
import { startProblem } from './validate'
import { visit, type Run } from './visit'
import { getAncestorIds, getReachableNodeIds } from './walk'

export function createWorkflowEngine(document: WorkflowDocument, options: WorkflowEngineOptions = {}) {
  const cancel = new AbortController()
  return { cancel: () => cancel.abort(), result: () => runWorkflow(document, options, cancel.signal) }
}

async function runWorkflow(document: WorkflowDocument, options: WorkflowEngineOptions, signal: AbortSignal) {
  const { isContinue = false, stopNodeId } = options
  const report = createReport(document, options)
  report.setRunStatus('running', '')
  report.log('info', `工作流执行开始${isContinue ? '（恢复模式）' : ''}`)
  const problem = startProblem(document)
  if (problem) return report.end('error', problem, [problem])

  const nodes = new Map(document.nodes.map(node => [node.id, node]))
  const reachable = getReachableNodeIds(document)
  const stop = stopNodeId && !reachable.has(stopNodeId) && nodes.get(stopNodeId)
  if (stop) return report.giveUp(stop, '上游节点未成功，无法执行')
  const wanted = stopNodeId ? getAncestorIds(document, stopNodeId) : reachable
  const executable = new Set([...reachable].filter(id => wanted.has(id)))
  if (isContinue) showLeft(document, reachable, report, options)
  else {
    reset(document, executable, report)
    // From here on the next start takes the run up, and must not find in it what an earlier run has made.
    await options.save?.()
  }

  const order = createOrder(document, executable)
  order.add(document.nodes.find(({ type }) => type === 'Start')!.id)
  report.log('info', '开始动态执行工作流')
  if (signal.aborted) return report.endCancelled()
  const run: Run = { document, nodes, options, signal, report, order, variables: new Map() }
  for (let id = order.next(); id !== undefined; id = order.next()) {
    // An edge may lead to a node that is not there.
    const node = nodes.get(id)
    const ended = node && (await visit(run, node))
    if (ended) return ended
  }
  return report.endWhole()
}

/** Listeners see the state from which the run goes on. */
function showLeft(
  document: WorkflowDocument,
  reachable: Set<string>,
  { log }: Report,
  { onNodeStatusChange }: WorkflowEngineOptions,
) {
  log('info', '恢复模式：清除之前的错误和结果，准备重新执行')
  for (const { id, properties } of document.nodes)
    if (reachable.has(id)) onNodeStatusChange?.(document, id, properties.status ?? 'idle', properties.statusMsg ?? '')
}

function reset(document: WorkflowDocument, executable: Set<string>, { log, setStatus, change }: Report) {
  for (const node of document.nodes) {
    if (!executable.has(node.id)) continue
    const { status, statusMsg, ...blank } = neverRan(node)
    setStatus(node, status!, statusMsg)
    change(node, blank)
  }
  log('info', '非恢复模式：重置可达节点状态')
}
