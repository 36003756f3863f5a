/** The run that the editor follows: its state is shown at the nodes, and it can be cancelled and continued. */
import { computed, onMounted, onUnmounted, ref, shallowRef, type ShallowRef } from 'vue'
import { faultText } from '../../contract/fault'
import { translate, translateStored } from '../lang'
import { Dialog } from '../lib/dialog'
import { taskErrorMessage } from '../lib/error'
import { ObjectUtil } from '../lib/object'
import type { WorkflowDocument, WorkflowRunStatus } from './document'
import { cancelText } from './engine'
import { resetNodeRunState, toDocument, type Graph } from './graph'
import { stateFor } from './runState'
import type { WorkflowLogRecord } from './service'
import { useWorkflowStore } from './store'
import { validateWorkflow } from './validate'
import { getReachableNodeIds } from './walk'

interface Page {
  graph: Readonly<ShallowRef<Graph>>
  /** Answers the workflow's id. */
  save(): Promise<number>
  changed(): void
}

export function useWorkflowRun({ graph, save, changed }: Page) {
  const store = useWorkflowStore()
  const run = shallowRef<WorkflowLogRecord>()
  /** "running" from the moment at which the user starts it. */
  const status = ref<WorkflowRunStatus | 'canceling'>('idle')
  const running = computed(() => status.value === 'running' || status.value === 'canceling')

  const statuses = computed(() => [...graph.value.nodes.values()].map(({ properties }) => properties.status))
  const progress = computed(() => ({
    current: statuses.value.filter(status => status === 'success' || status === 'error').length,
    total: statuses.value.length,
    node: [...graph.value.nodes.values()].find(({ properties }) => properties.status === 'running')?.properties.title,
  }))
  const canContinue = computed(() => {
    if (!run.value || running.value) return false
    return status.value !== 'success' || statuses.value.some(status => status !== 'success')
  })

  function follow(record?: WorkflowLogRecord) {
    run.value = record
    status.value = record?.status ?? 'idle'
  }

  async function startRun(isContinue = false, stopNodeId?: string) {
    if (running.value) return Dialog.tipError(translate('工作流正在执行中，请等待完成'))
    const before = status.value
    status.value = 'running'
    try {
      const workflowId = await save()
      const document = toDocument(graph.value)
      const { valid, errors } = await validateWorkflow(document)
      if (!valid) {
        status.value = before
        return Dialog.tipError(translate('工作流校验失败: {msg}', { msg: errors.map(translateStored).join(', ') }))
      }
      if (!isContinue) run.value = undefined
      run.value = await store.submit(workflowId, run.value?.id ?? 0, document, { stopNodeId })
    } catch (error) {
      status.value = 'error'
      Dialog.tipError(translate('工作流执行失败: {msg}', { msg: taskErrorMessage(translateStored(faultText(error))) }))
    }
  }

  async function cancelRun() {
    if (!run.value) return Dialog.tipError(translate('当前没有运行中的工作流'))
    if (status.value === 'canceling') return Dialog.tipError(translate('工作流取消请求已发送，请勿重复操作'))
    const before = status.value
    status.value = 'canceling'
    try {
      await store.cancel(run.value.id)
      Dialog.tipSuccess(translate('工作流取消请求已发送，请稍后'))
    } catch (error) {
      if (status.value === 'canceling') status.value = before
      Dialog.tipError(translateStored(faultText(error)))
    }
  }

  /** The nodes look as if there had been no run. */
  function forget() {
    follow()
    for (const { id, type } of graph.value.nodes.values())
      if (type === 'Start') resetNodeRunState(graph.value, id, { clearRunData: true })
    changed()
  }

  const isOurs = (runId: number) => runId === run.value?.id

  function showNode(_workflowId: number, runId: number, document: WorkflowDocument, nodeId: string) {
    const shown = isOurs(runId) && graph.value.nodes.get(nodeId)
    const ran = shown && document.nodes.find(({ id }) => id === nodeId)
    if (!ran) return
    Object.assign(shown.properties, ObjectUtil.clone(stateFor(shown.properties, ran.properties)))
    changed()
  }

  const listener: Parameters<typeof store.onChange>[0] = {
    onNodeStatusChange: showNode,
    onNodeDataChange: showNode,
    /** An error may be that of one node, behind which the run goes on: `onFinish` tells its end. */
    onStatusChange(_workflowId, runId, _document, now) {
      if (isOurs(runId) && now === 'running' && !running.value) status.value = now
    },
    onFinish(_workflowId, runId, document, success, errors) {
      if (!isOurs(runId)) return
      status.value = document.status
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

  return { run, status, running, progress, canContinue, follow, startRun, cancelRun, forget }
}
