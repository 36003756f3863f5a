/** Runs a tool or a model function. */
import { functionOf } from '../../functions'
import type { NodeScheduler } from '../../scheduler'

export const functionCallScheduler: NodeScheduler = {
  // Its task is cancelled, and tells when it has stopped.
  endsItself: true,
  run(context, params) {
    const definition = functionOf(params.node)
    if (definition) return definition.run(context, params)
    const statusMsg = `Function call node ${params.node.properties.functionCallName} not found`
    return { status: 'error', statusMsg, runOutputs: {} }
  },
}
