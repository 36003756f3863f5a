/** Opens the editor in which the user marks parts of a task's video, at any time anew. */
import { openDialog } from '../components/openDialogs'
import { giveAnswer } from '../components/task/giveAnswer'
import type { Runner } from '../task/defineRunner'
import type { TaskRecord } from '../task/row'
import type { EditorOption } from '../video-editor/pageState'
import type { Selector, TimeRangeSelection } from '../video-editor/selection'
import SelectorDialog from '../video-editor/SelectorDialog.vue'

export interface MarkedTask {
  /** Its step "Config" waits for the list of `times`. */
  runner: Runner<{ video: string }, { Config: { times: TimeRangeSelection[] } }>
  record: TaskRecord
  selector: Selector
  option?: EditorOption
}

export const markParts = ({ runner, record, selector, option }: MarkedTask) =>
  openDialog(SelectorDialog, {
    selector,
    option,
    video: record.modelConfig.video,
    list: record.jobResult.Config.times ?? [],
    save: times => giveAnswer(runner, record.id, 'Config', { times }),
  })
