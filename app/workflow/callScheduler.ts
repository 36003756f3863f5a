/** Lets a node do its work, as long as somebody waits for it. */
import { faultText } from '../../contract/fault'
import { sleep } from '../lib/wait'
import type { NodeProperties, WorkflowNode } from './document'
import type { WorkflowEngineOptions } from './listener'
import type { NodeRunContext, NodeRunParams, NodeRunResult, NodeScheduler } from './scheduler'

interface Run {
  signal: AbortSignal
  nodes: Map<string, WorkflowNode>
  change(node: WorkflowNode, properties: Partial<NodeProperties>): void
  options: Pick<WorkflowEngineOptions, 'save' | 'callUserCode'>
}

/**
 * A page that is loaded anew breaks off its requests as the last thing it does. After this time, in milliseconds, it is
 * gone, and the next one lets the node go on instead of hearing that it has failed.
 */
const lastMoment = 50

/** Fails when the run is cancelled; what the node still does or answers then is dropped. */
export async function callScheduler(scheduler: NodeScheduler, params: NodeRunParams, run: Run): Promise<NodeRunResult> {
  const { signal, nodes, change, options } = run
  let isAwaited = true
  const find = (id: string) => (isAwaited ? nodes.get(id) : undefined)

  const context: NodeRunContext = {
    signal,
    updateNodeData(id, given, merge = false) {
      const node = find(id)
      const old = node?.properties as Record<string, any> | undefined
      const merged = Object.entries(given).map(([name, value]) => [name, { ...old?.[name], ...(value as object) }])
      if (node) change(node, merge ? Object.fromEntries(merged) : given)
    },
    async updateNodeRunData(id, runData) {
      const node = find(id)
      if (!node) return
      change(node, { runData: { ...node.properties.runData, ...runData } })
      await options.save?.()
    },
    async callUserCode(call) {
      try {
        return await (options.callUserCode ? options.callUserCode(params.node.id, call) : call())
      } catch (error) {
        // A script may throw a bare text, which from a node would be a text of ours.
        throw new Error(faultText(error))
      }
    },
  }

  let stop = () => {}
  const cancelled = new Promise<never>((_, reject) => (stop = () => reject(signal.reason)))
  if (!scheduler.endsItself) signal.addEventListener('abort', stop)
  try {
    const result = await Promise.race([scheduler.run(context, params), cancelled])
    if (result.status === 'error') await sleep(lastMoment)
    return result
  } catch (error) {
    await sleep(lastMoment)
    throw error
  } finally {
    isAwaited = false
    signal.removeEventListener('abort', stop)
  }
}
