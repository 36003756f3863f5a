/** Runs of workflows are asked for here, by whichever window, and done by the main window's page. */
import type { WorkflowRequests } from '../contract/request'
import { answer } from './channels'
import { db } from './db'
import { sendChannel } from './event'
import { mainTranslate } from './lang'
import { log } from './log'

/** Before any window is open: runs that were asked for when the application ended, and had not begun. */
export function endLostRuns() {
  const sql = `UPDATE workflow_log SET status = 'error', statusMsg = ?, endTime = ? WHERE status = 'idle'`
  try {
    db.update(sql, [mainTranslate('error.interrupted'), Date.now()])
  } catch (error) {
    log.error('Workflow.endLostRuns.error', error)
  }
}

answer<WorkflowRequests>({
  'workflow:dispatch'(_from, workflowLogId, params) {
    sendChannel('workflow:execute', { workflowLogId, params })
    return { code: 0 }
  },
  'workflow:cancel'(_from, workflowLogId) {
    sendChannel('workflow:cancel', { workflowLogId })
    return { code: 0 }
  },
})
