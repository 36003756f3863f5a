/**
 * Runs a workflow from its Start node on, one node after another. It changes the document that it is given and tells of
 * every change; who calls it stores them.
 */
import { StringUtil } from '../lib/text'
import { callScheduler } from './callScheduler'
import type {
  NodeProperties,
  NodeRunStatus,
  Variables,
  WorkflowDocument,
  WorkflowNode,
  WorkflowRunStatus,
} from './document'
import type { Results, WorkflowEngineOptions, WorkflowRunResult } from './listener'
import { getNodeExecStatus } from './readiness'
import { resolveVariables, updateRunRuntimeVariables } from './reference'
import type { NodeRunParams, NodeRunResult } from './scheduler'
import { schedulerRegistry } from './schedulers'
import { startProblem } from './validate'
import { mergeAll } from './value'
import { getAncestorIds, getParentNodeIds, getReachableNodeIds } from './walk'

const fill = StringUtil.replaceParam
export const cancelText = '用户手动取消'

export function createWorkflowEngine(document: WorkflowDocument, options: WorkflowEngineOptions = {}) {
  const cancel = new AbortController()
  return { cancel: () => cancel.abort(), result: () => runWorkflow(document, options, cancel.signal) }
}

async function runWorkflow(document: WorkflowDocument, options: WorkflowEngineOptions, signal: AbortSignal) {
  const { isContinue = false, stopNodeId } = options
  const nodes = new Map(document.nodes.map(node => [node.id, node]))
  const reachable = getReachableNodeIds(document)
  const wanted = stopNodeId ? getAncestorIds(document, stopNodeId) : reachable
  const executable = new Set([...reachable].filter(id => wanted.has(id)))

  const queue: string[] = []
  const queued = new Set<string>()
  const finished = new Set<string>()
  const deferrals = new Map<string, number>()
  const errors: string[] = []
  const results: Results = new Map()

  // Telling

  const log = (level: 'info' | 'warn' | 'error', message: string) => options.onLog?.(document, level, message)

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

  // Ending: what these answer is the run's result.

  function end(status: WorkflowRunStatus, statusMsg: string, told = errors, answered = told): WorkflowRunResult {
    setRunStatus(status, statusMsg)
    const success = status !== 'error'
    options.onFinish?.(document, success, told, results)
    return { success, errors: answered, results }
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

  // Going on

  function pass({ id, properties }: WorkflowNode) {
    finished.add(id)
    for (const output of properties.outputs ?? [])
      for (const { sourceNodeId, sourceAnchorId, targetNodeId } of document.edges)
        if (sourceNodeId === id && sourceAnchorId === output.id) enqueue(targetNodeId)
  }

  function enqueue(id: string) {
    if (!executable.has(id) || queued.has(id)) return
    queued.add(id)
    queue.push(id)
  }

  function variablesFor(node: WorkflowNode): Variables {
    const parents = getParentNodeIds(document, node.id).map(id => nodes.get(id)?.properties.runRuntime?.variables ?? {})
    return mergeAll(node.type === 'Start' ? [] : parents)
  }

  /** Answers only when the run ends with this node. */
  async function visit(node: WorkflowNode): Promise<WorkflowRunResult | void> {
    const { properties } = node
    const { title } = properties
    const { canExecute, shouldIgnore } = getNodeExecStatus(document, node.id, finished)
    if (!canExecute && !shouldIgnore) return postpone(node)
    if (signal.aborted && !shouldIgnore) return endCancelled(node)
    properties.runRuntime = { variables: variablesFor(node) }

    if (shouldIgnore) {
      const statusMsg = '上游条件分支未激活'
      setStatus(node, 'success_ignore', statusMsg)
      setResult(node, { status: 'success_ignore', statusMsg, runOutputs: {}, runData: {} })
      return pass(node)
    }
    if (properties.status === 'success') {
      updateRunRuntimeVariables(node)
      return pass(node)
    }

    setStatus(node, 'running')
    const scheduler = schedulerRegistry[node.type]
    const params = prepare(node)
    if (!scheduler) return giveUp(node, fill('类型 {type} 没有调度器', { type: node.type }))
    log('info', `执行节点 ${title} (${node.type})`)
    options.onNodeStart?.(document, node.id, params)
    if (signal.aborted) return endCancelled(node, 'result')
    try {
      const result = await callScheduler(scheduler, params, { signal, nodes, change, options })
      return signal.aborted ? endCancelled(node) : take(node, result)
    } catch (error) {
      if (signal.aborted || (error as Error | null)?.name === 'AbortError') return endCancelled(node, 'result')
      const statusMsg = fill('执行错误: {error}', { error: String(error) })
      setStatus(node, 'error', statusMsg)
      noteError(node, statusMsg)
      log('error', `节点 ${title} 失败: ${statusMsg}`)
      setRunStatus('error', statusMsg)
      setResult(node, { status: 'error', statusMsg, runOutputs: {} })
    }
  }

  function postpone(node: WorkflowNode) {
    const { title } = node.properties
    if (!queue.length)
      return giveUp(node, '上游节点未成功，无法执行', fill('节点 {title} 无法执行，可能是上游节点未成功', { title }))
    const times = (deferrals.get(node.id) ?? 0) + 1
    deferrals.set(node.id, times)
    if (times > document.nodes.length)
      return giveUp(
        node,
        '上游节点状态异常，无法执行',
        fill('节点 {title} 无法执行，可能是上游节点状态异常', { title }),
      )
    queue.push(node.id)
  }

  function prepare(node: WorkflowNode): NodeRunParams {
    const { inputFields = [], runData = {}, runRuntime } = node.properties
    const { variables } = runRuntime!
    const runInputs = Object.fromEntries(
      inputFields.map(({ name, value, defaultValue }) => [name, resolveVariables(value, variables, defaultValue)]),
    )
    change(node, { runInputs: { ...runInputs } })
    return { node, runInputs, runData, variables }
  }

  function change({ id, properties }: WorkflowNode, changed: Partial<NodeProperties>) {
    Object.assign(properties, changed)
    options.onNodeDataChange?.(document, id, changed)
  }

  function take(node: WorkflowNode, result: NodeRunResult): WorkflowRunResult | undefined {
    const { properties } = node
    const { title, outputFields = [] } = properties
    const { status, runOutputs, runData } = result
    if (status === 'success' && result.statusMsg?.includes('错误')) result.statusMsg = ''
    const { statusMsg = '' } = result
    change(node, { runOutputs, runData })
    log(status === 'error' ? 'error' : 'info', `节点 ${title} 完成，状态: ${status}`)
    for (const field of outputFields) if (Object.hasOwn(runOutputs, field.name)) field.value = runOutputs[field.name]
    updateRunRuntimeVariables(node)
    setStatus(node, status, statusMsg)
    setResult(node, result)

    if (status === 'pause') {
      log('warn', `节点 ${title} 返回暂停，停止执行后续节点`)
      return end('pause', fill('节点 {title} 暂停执行', { title }))
    }
    if (node.id === stopNodeId) {
      log('warn', `在节点 ${title} 停止执行`)
      return end('pause', `在节点 ${title} 停止`)
    }
    if (status === 'success') pass(node)
    if (status === 'error') noteError(node, statusMsg || '未知错误')
  }

  function reset() {
    if (isContinue) log('info', '恢复模式：清除之前的错误和结果，准备重新执行')
    for (const node of document.nodes) {
      if (isContinue && reachable.has(node.id))
        options.onNodeStatusChange?.(
          document,
          node.id,
          node.properties.status ?? 'idle',
          node.properties.statusMsg ?? '',
        )
      if (isContinue || !executable.has(node.id)) continue
      setStatus(node, 'idle')
      change(node, { runInputs: {}, runOutputs: {}, runData: {} })
    }
    if (!isContinue) log('info', '非恢复模式：重置可达节点状态')
  }

  setRunStatus('running', '')
  log('info', `工作流执行开始${isContinue ? '（恢复模式）' : ''}`)
  const problem = startProblem(document)
  if (problem) return end('error', problem, [problem])
  const stop = stopNodeId && !reachable.has(stopNodeId) && nodes.get(stopNodeId)
  if (stop) return giveUp(stop, '上游节点未成功，无法执行')
  reset()
  // From here on the next start takes the run up, and must not find in it what an earlier run has made.
  await options.save?.()
  const start = document.nodes.find(({ type }) => type === 'Start')!
  enqueue(start.id)
  log('info', '开始动态执行工作流')
  if (signal.aborted) return endCancelled()
  while (queue.length) {
    const node = nodes.get(queue.shift()!)
    const ended = node && (await visit(node))
    if (ended) return ended
  }
  const status = errors.length ? 'error' : 'success'
  log(errors.length ? 'error' : 'info', `工作流执行完成，状态: ${status}`)
  return end(status, errors.length ? '执行完成但有错误' : '执行成功完成')
}
