/** Runs of workflows are asked for here, by whichever window, and done by the main window's page. */
import type { WorkflowRequests } from '../contract/request'
import { answer } from './channels'
import { sendChannel } from './event'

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
