/** What the run of most kinds of node has in common: an answer when the work is done, and words for what went wrong. */
import { faultText } from '../../contract/fault'
import type { NodeRunContext, NodeScheduler } from './scheduler'

export interface Work<Data> {
  data: Partial<Data>
  inputs: Record<string, any>
  /** Filled by the work. What is there when it fails is kept. */
  outputs: Record<string, any>
  context: NodeRunContext
}

interface Texts {
  done?: string | ((outputs: Record<string, any>) => string)
  /** Stands before the reason. */
  failed?: string
}

/** A text that `work` throws is told as it is, a failure behind the words for it. */
export function runWork<Data = Record<string, any>>(
  work: (work: Work<Data>) => unknown,
  { done = '执行成功', failed = '执行错误' }: Texts = {},
): NodeScheduler['run'] {
  return async (context, { node, runInputs: inputs }) => {
    const runOutputs: Record<string, any> = {}
    try {
      await work({ data: (node.properties.data ?? {}) as Partial<Data>, inputs, outputs: runOutputs, context })
      return { status: 'success', statusMsg: typeof done === 'string' ? done : done(runOutputs), runOutputs }
    } catch (error) {
      return {
        status: 'error',
        statusMsg: typeof error === 'string' ? error : `${failed}: ${faultText(error)}`,
        runOutputs,
      }
    }
  }
}
