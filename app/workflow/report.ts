/** What a run writes into its document and tells: how each node stands, and how the run itself does. */
import { StringUtil } from '../lib/text'
import type { NodeProperties, NodeRunStatus, WorkflowDocument, WorkflowNode, WorkflowRunStatus } from './document'
import type { Results, WorkflowEngineOptions, WorkflowRunResult } from './listener'
import type { NodeRunResult } from './scheduler'

const fill = StringUtil.replaceParam
export const cancelText = '用户手动取消'

export type Report = ReturnType<typeof createReport>

export function createReport(document: WorkflowDocument, options: WorkflowEngineOptions) {
  const errors: string[] = []
  const results: Results = new Map()

  const log = (level: 'info' | 'warn' | 'error', message: string) => options.onLog?.(document, level, message)

  function change({ id, properties }: WorkflowNode, changed: Partial<NodeProperties>) {
    Object.assign(properties, changed)
    options.onNodeDataChange?.(document, id, changed)
  }

  function setStatus({ id, properties }: WorkflowNode, status: NodeRunStatus, statusMsg = '') {
    Object.assign(properties, { status, statusMsg })
    options.onNodeStatusChange?.(document, id, status, statusMsg)
  }

  function setRunStatus(status: WorkflowRunStatus, statusMsg: string) {
    document.status = status
    options.onStatusChange?.(document, status, statusMsg)
  }

  function setResult(node: WorkflowNode, result: NodeRunResult) {
    results.set(node.id, result)
    options.onNodeFinish?.(document, node.id, result)
  }

  const noteError = ({ properties: { title } }: WorkflowNode, error: string) =>
    errors.push(fill('节点 {title}: {error}', { title, error }))

  // The ways in which a run ends. What each answers is the run's result.

  function end(status: WorkflowRunStatus, statusMsg: string, told = errors, answered = told): WorkflowRunResult {
    setRunStatus(status, statusMsg)
    const success = status !== 'error'
    options.onFinish?.(document, success, told, results)
    return { success, errors: answered, results }
  }

  /** Every node has had its turn. */
  function endWhole() {
    const status = errors.length ? 'error' : 'success'
    log(errors.length ? 'error' : 'info', `工作流执行完成，状态: ${status}`)
    return end(status, errors.length ? '执行完成但有错误' : '执行成功完成')
  }

  /** The whole run fails with one node; `text` tells it without the node's own page at hand. */
  function giveUp(node: WorkflowNode, statusMsg: string, text = statusMsg) {
    setStatus(node, 'error', statusMsg)
    noteError(node, statusMsg)
    log('error', text)
    return end('error', statusMsg, errors, [text])
  }

  function endCancelled(node?: WorkflowNode, result?: 'result') {
    if (node) setStatus(node, 'error', cancelText)
    if (node && result) setResult(node, { status: 'error', statusMsg: cancelText, runOutputs: {} })
    log('warn', cancelText)
    return end('error', cancelText, [cancelText])
  }

  return { log, change, setStatus, setRunStatus, setResult, noteError, end, endWhole, giveUp, endCancelled }
}
