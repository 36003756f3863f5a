/** The beginning of a workflow: what the user or a caller has given is what it hands on. */
import { ObjectUtil } from '../../../lib/object'
import type { NodeScheduler } from '../../scheduler'

export const startScheduler: NodeScheduler = {
  run: (_context, { runInputs }) => ({ status: 'success', runOutputs: ObjectUtil.clone(runInputs) }),
}
