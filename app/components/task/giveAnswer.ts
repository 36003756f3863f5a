import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'
import type { Runner } from '../../task/defineRunner'
import { TaskService } from '../../task/service'

/**
 * Gives a task what the user has made in a dialog, which may have been open for long: the task may be gone, or at work
 * on an answer from elsewhere, and would not see this one.
 */
export async function giveAnswer(runner: Runner, id: number, step: string, left: object) {
  const task = await TaskService.get(id)
  if (!task) throw new Fault(translate('error.taskNotFound'))
  if (['queue', 'running'].includes(task.status)) throw new Fault(translate('error.taskWorks'))
  await runner.answer(id, left, { step })
}
