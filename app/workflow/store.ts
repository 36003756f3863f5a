/** Starts, continues and cancels runs of workflows. */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { Fault, faultText } from '../../contract/fault'
import { StringUtil } from '../lib/text'
import { onChange as onTaskChange, type ChangeListener } from '../task/change'
import { answerHost } from '../task/runtime'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'
import { fireChange, offChange, onChange } from './change'
import type { WorkflowDocument, WorkflowRunParams } from './document'
import { removeTasks } from './leftover'
import { resetChangedNodes } from './resetChangedNodes'
import { begunRuns, failRun, runningWorkflowEngines } from './run'
import { WorkflowLogService, WorkflowService, type WorkflowLogRecord } from './service'
import { takeEndlessCalls } from './userCode'
import { validateWorkflow } from './validate'

const logError = (error: unknown) => void $mapi.log.error('Workflow.Error', faultText(error))

export const useWorkflowStore = defineStore('workflow', () => {
  const isReady = ref(false)

  /** Begins a run, or goes on with the one of `runId`, where the nodes that the user has changed since run anew. */
  async function submit(
    workflowId: number,
    runId: number,
    document: WorkflowDocument,
    options: WorkflowRunParams = {},
  ) {
    if (runId) return goOnChanged(runId, document, options)
    const { valid, errors } = await validateWorkflow(document)
    if (!valid) throw new Fault(StringUtil.replaceParam('工作流校验失败: {msg}', { msg: errors.join(',') }))
    return dispatch(await WorkflowLogService.insert({ workflowId, data: { ...document, params: options } }), options)
  }

  async function goOnChanged(runId: number, document: WorkflowDocument, options: WorkflowRunParams) {
    const before = await WorkflowLogService.get(runId)
    if (!before) throw new Fault('工作流日志不存在')
    const data = await withFailedTasks(resetChangedNodes(document, before.data))
    const run = await goOn({ ...before, data }, options)
    // Nodes that run anew have no more use for their old tasks.
    removeTasks([before.data], data).catch(logError)
    return run
  }

  async function goOn(run: WorkflowLogRecord, options = run.data.params) {
    const { id } = run
    const engine = runningWorkflowEngines.get(id)
    if (engine?.run.endTime === 0) throw new Fault('工作流正在执行中，请等待完成')
    // How it has ended is still being written down, or could not be, which no longer matters.
    await engine?.ended.catch(() => {})
    const params = { ...options, isContinue: true }
    const data = { ...run.data, params }
    await WorkflowLogService.update(id, { data, status: 'idle', startTime: Date.now(), endTime: 0 })
    await WorkflowService.showRun({ ...run, data })
    return dispatch(id, params)
  }

  async function dispatch(id: number, params?: WorkflowRunParams) {
    $mapi.workflow.dispatch(String(id), { isContinue: false, ...params }).catch(logError)
    return (await WorkflowLogService.getListed(id))!
  }

  async function cancel(runId: number) {
    const run = await WorkflowLogService.getListed(runId)
    if (!run) throw new Fault('工作流日志不存在')
    // A run that has just been submitted is cancelled before it begins.
    if (!runningWorkflowEngines.has(runId) && !['idle', 'running'].includes(run.status))
      throw new Fault('工作流日志状态不正确，无法取消')
    useTaskStore().requestCancel('Workflow', runId)
  }

  /** A run that waits for a task goes on when the task has succeeded. */
  async function resumeAfter(taskId: number | string) {
    const run = await WorkflowLogService.getByPause('task', taskId)
    if (run?.status !== 'pause' || !waitsFor(run, taskId)) return
    if ((await TaskService.get(taskId))?.status === 'success') await goOn(run)
  }

  const hearTask: ChangeListener = (id, type, biz) => {
    if (type !== 'success') return
    // The task may have succeeded before the run's row showed that it waits for it.
    const look = async () => {
      if (biz !== 'Workflow') return resumeAfter(id)
      const run = await WorkflowLogService.getListed(id)
      if (run?.status === 'pause' && run.pauseById) await resumeAfter(run.pauseById)
    }
    look().catch(logError)
  }

  /** Once, when the page starts. */
  function init() {
    onTaskChange(null, hearTask)
    const { dispatch, requestCancel } = useTaskStore()
    Object.assign(__page.channel, {
      'workflow:execute': ({ workflowLogId, params }: { workflowLogId: string; params?: WorkflowRunParams }) =>
        void dispatch('Workflow', workflowLogId, params).catch(logError),
      'workflow:cancel': ({ workflowLogId }: { workflowLogId: string }) => requestCancel('Workflow', workflowLogId),
    })
    answerHost('httpserver:submitWorkflow', async ({ workflowLogId }) => {
      await dispatch('Workflow', workflowLogId)
      return { workflowLogId }
    })
    isReady.value = true
  }

  /**
   * Takes up the runs that the last life of the page has left, each for itself. Answers why some of them do not go on: the
   * user, whose window was blocked, has heard nothing yet.
   */
  async function restoreForTask() {
    const endless = await takeEndlessCalls()
    const stopped: string[] = []
    async function takeUp(run: WorkflowLogRecord) {
      const title = run.data.nodes?.find(({ id }) => id === endless[run.id])?.properties.title
      if (title !== undefined) {
        const reason = StringUtil.replaceParam('节点 {title} 的脚本没有返回，运行已停止', { title })
        stopped.push(reason)
        await failRun(run, reason)
        useTaskStore().blame('Workflow', run.id)
      } else if (run.status === 'idle') await dispatch(run.id, run.data.params)
      else await goOn(run)
    }
    for (const run of await WorkflowLogService.listOpen()) if (!begunRuns.has(run.id)) await takeUp(run).catch(logError)
    for (const taskId of await WorkflowLogService.listFinishedPauses()) await resumeAfter(taskId).catch(logError)
    return stopped
  }

  return { isReady, init, restoreForTask, submit, cancel, onChange, offChange, fireChange }
})

const waitsFor = ({ data }: WorkflowLogRecord, taskId: number | string) =>
  data.nodes?.some(
    ({ properties: { status, runData } }) => status === 'pause' && String(runData?.taskId) === String(taskId),
  )

/** A node whose task has failed tries it again, one whose task is gone submits a new one. */
async function withFailedTasks(document: WorkflowDocument) {
  for (const { properties } of document.nodes) {
    const { taskId, ...runData } = properties.runData ?? {}
    if (!taskId || properties.status === 'success') continue
    const task = await TaskService.get(taskId)
    if (!task || task.status === 'fail') properties.runData = { ...runData, ...(task && { failedTaskId: taskId }) }
  }
  return document
}
