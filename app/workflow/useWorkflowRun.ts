/** The run that the editor follows: its state is shown at the nodes, and it can be cancelled and continued. */
import { computed, onMounted, onUnmounted, ref, shallowRef, toRaw, type ShallowRef } from 'vue'
import { faultText } from '../../contract/fault'
import { translate, translateStored } from '../lang'
import { Dialog } from '../lib/dialog'
import { shownError } from '../lib/error'
import type { WorkflowDocument, WorkflowRunStatus } from './document'
import { withoutRun } from './draft'
import { resetNodeRunState, toDocument, type Graph } from './graph'
import { cancelText } from './report'
import { stateFor } from './runState'
import type { Listed, WorkflowLogRecord } from './service'
import { useWorkflowStore } from './store'
import { validateWorkflow } from './validate'
import { getReachableNodeIds } from './walk'

interface Page {
  graph: Readonly<ShallowRef<Graph>>
  /** Answers the workflow's id. */
  saveWorkflow(): Promise<number>
  changed(): void
}

export function useWorkflowRun({ graph, saveWorkflow, changed }: Page) {
  const store = useWorkflowStore()
  const currentRun = shallowRef<Listed<WorkflowLogRecord>>()
  /** "running" from the moment at which the user starts it. */
  const runStatus = ref<WorkflowRunStatus | 'canceling'>('idle')
  const running = computed(() => runStatus.value === 'running' || runStatus.value === 'canceling')

  const statuses = computed(() => [...graph.value.nodes.values()].map(({ properties }) => properties.status))
  const runProgress = computed(() => ({
    current: statuses.value.filter(status => status === 'success' || status === 'error').length,
    total: statuses.value.length,
    node: [...graph.value.nodes.values()].find(({ properties }) => properties.status === 'running')?.properties.title,
  }))
  const canContinue = computed(() => {
    if (!currentRun.value || running.value) return false
    return runStatus.value !== 'success' || statuses.value.some(status => status !== 'success')
  })

  function applyRunRecord(record?: WorkflowLogRecord) {
    currentRun.value = record
    runStatus.value = record?.status ?? 'idle'
  }

  async function startRun(isContinue = false, stopNodeId?: string) {
    if (running.value) return Dialog.tipError(translate('工作流正在执行中，请等待完成'))
    const before = runStatus.value
    runStatus.value = 'running'
    try {
      const { valid, errors } = await validateWorkflow(withoutRun(toRaw(graph.value)))
      // A new run takes along nothing that the last one has made.
      if (valid && !(isContinue && currentRun.value)) showNoRun()
      const workflowId = await saveWorkflow()
      if (!valid) {
        runStatus.value = before
        return Dialog.tipError(translate('工作流校验失败: {msg}', { msg: errors.map(translateStored).join(', ') }))
      }
      if (!isContinue) currentRun.value = undefined
      const document = toDocument(toRaw(graph.value))
      currentRun.value = await store.submit(workflowId, currentRun.value?.id ?? 0, document, { stopNodeId })
    } catch (error) {
      runStatus.value = 'error'
      Dialog.tipError(translate('工作流执行失败: {msg}', { msg: shownError(faultText(error)) }))
    }
  }

  async function cancelRun() {
    if (!currentRun.value) return Dialog.tipError(translate('当前没有运行中的工作流'))
    if (runStatus.value === 'canceling') return Dialog.tipError(translate('工作流取消请求已发送，请勿重复操作'))
    const before = runStatus.value
    runStatus.value = 'canceling'
    try {
      await store.cancel(currentRun.value.id)
      Dialog.tipSuccess(translate('工作流取消请求已发送，请稍后'))
    } catch (error) {
      if (runStatus.value === 'canceling') runStatus.value = before
      Dialog.tipError(translateStored(faultText(error)))
    }
  }

  /** The nodes look as if there had been no run. */
  function showNoRun() {
    for (const { id, type } of graph.value.nodes.values())
      if (type === 'Start') resetNodeRunState(graph.value, id, { clearRunData: true })
    changed()
  }

  function forget() {
    applyRunRecord()
    showNoRun()
  }

  const isOurs = (runId: number) => runId === currentRun.value?.id

  function showNode(_workflowId: number, runId: number, document: WorkflowDocument, nodeId: string) {
    const shown = isOurs(runId) && graph.value.nodes.get(nodeId)
    const ran = shown && document.nodes.find(({ id }) => id === nodeId)
    if (!ran) return
    Object.assign(shown.properties, stateFor(shown.properties, ran.properties))
    changed()
  }

  const listener: Parameters<typeof store.onChange>[0] = {
    onNodeStatusChange: showNode,
    onNodeDataChange: showNode,
    /** An error may be that of one node, behind which the run goes on: `onFinish` tells its end. */
    onStatusChange(_workflowId, runId, _document, now) {
      if (isOurs(runId) && now === 'running' && !running.value) runStatus.value = now
    },
    onFinish(_workflowId, runId, document, success, errors) {
      if (!isOurs(runId)) return
      runStatus.value = document.status
      if (errors[0] === cancelText) return Dialog.tipSuccess(translate(cancelText))
      if (!success) return void Dialog.alertError(errors.map(translateStored).join('; '), translate('工作流执行失败'))
      const { nodes } = document
      const waiting = nodes.find(({ properties }) => properties.status === 'pause')?.properties
      if (waiting) return Dialog.tipSuccess(translate('节点 {title} 暂停执行', { title: waiting.title }))
      const isWhole = getReachableNodeIds(document).size === nodes.length
      Dialog.tipSuccess(translate(isWhole ? '工作流执行完成' : '工作流执行完成，没有连线到达的节点未运行'))
    },
    onLog: (_workflowId, runId, _document, level, message) => isOurs(runId) && console[level](message),
  }
  onMounted(() => store.onChange(listener))
  onUnmounted(() => store.offChange(listener))

  return { currentRun, runStatus, running, runProgress, canContinue, applyRunRecord, startRun, cancelRun, forget }
}
