/** Runs a tool or a model function. */
import { functionCallRegistry } from '../../functions'
import type { NodeScheduler } from '../../scheduler'

export const functionCallScheduler: NodeScheduler = {
  // Its task is cancelled, and tells when it has stopped.
  endsItself: true,
  run(context, params) {
    const { functionCallName: name } = params.node.properties
    const definition = functionCallRegistry.find(one => one.name === name)
    if (definition) return definition.run(context, params)
    return { status: 'error', statusMsg: `Function call node ${name} not found`, runOutputs: {} }
  },
}
