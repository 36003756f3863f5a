/** A run as a task of the queue: the engine does the work, the run's row keeps how far it has come. */
import { Fault, faultText } from '../../contract/fault'
import { StringUtil } from '../lib/text'
import { createTurns } from '../lib/turn'
import type { TaskRun } from '../task/queue'
import type { TaskKind } from '../task/runtime'
import { completeDocument, type WorkflowRunParams } from './document'
import { createWorkflowEngine } from './engine'
import type { WorkflowListener } from './listener'
import { cancelText } from './report'
import { WorkflowLogService, WorkflowService, type WorkflowLogRecord } from './service'
import { callUserCode } from './userCode'
import { fireChange } from './change'

interface RunningEngine {
  cancel(): void
  /** As it stands now; the row follows within a second. */
  run: WorkflowLogRecord
  /** Kept once the row shows how the run has ended. */
  ended: Promise<unknown>
}

/** The runs that are at work in this page. */
export const runningWorkflowEngines = new Map<number, RunningEngine>()

/** Also those that have ended: what is left of an earlier life of the page is not among them. */
export const begunRuns = new Set<number>()

/** As it stands at this moment. */
export async function readNewestRun(workflowId: number): Promise<WorkflowLogRecord | null> {
  const read = () => WorkflowLogService.getLatestByWorkflowId(workflowId)
  let run = await read()
  // It may have ended meanwhile.
  if (run?.status === 'running' && !runningWorkflowEngines.has(run.id)) run = await read()
  return (run && runningWorkflowEngines.get(run.id)?.run) ?? run
}

/** Cancels those that are at work here, and answers when they have ended. */
export async function endRuns(isMeant: (run: WorkflowLogRecord) => boolean) {
  const meant = [...runningWorkflowEngines.values()].filter(({ run }) => isMeant(run))
  for (const { cancel } of meant) cancel()
  await Promise.allSettled(meant.map(({ ended }) => ended))
}

/** Writes as a rule once a second, and less often where nodes have made so much that it takes long. */
function createWriter(run: WorkflowLogRecord) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let pause = 1000
  let isBehind = false
  function soon() {
    isBehind = true
    timer ??= setTimeout(write, pause)
  }
  async function write() {
    isBehind = false
    const begin = performance.now()
    await storeRun(run).catch(error => $mapi.log.error('Workflow.Save.Error', faultText(error)))
    pause = Math.max(pause, 10 * (performance.now() - begin))
    timer = undefined
    if (isBehind && !run.endTime) soon()
  }
  function end() {
    clearTimeout(timer)
    return persistRunState(run)
  }
  return { now: () => storeRun(run), soon, end }
}

export const workflowRun: TaskKind = {
  biz: 'Workflow',

  async runFunc(id, params: WorkflowRunParams, taskRun) {
    const run = await WorkflowLogService.get(id)
    if (!run) throw new Fault('工作流日志记录不存在')
    if (run.status !== 'idle')
      throw new Fault(StringUtil.replaceParam('工作流日志记录状态错误，当前状态为 {status}', { status: run.status }))
    // Cancelled meanwhile: `failFunc` writes it down.
    if (taskRun.signal.aborted) return 'success'
    run.endTime = 0
    run.data.params = params
    begunRuns.add(id)
    await work(run, params, taskRun)
    return 'success'
  },

  /** The row shows already how the run has ended. */
  async successFunc() {},

  /** Writes how a run has ended when the run could not: the disk may be full, or the run has never begun. */
  async failFunc(id, msg) {
    const engine = runningWorkflowEngines.get(id)
    if (!engine) {
      const run = await WorkflowLogService.get(id)
      // One of an earlier life of the page is still to be taken up.
      const isOpen = run?.status === 'idle' || (run?.status === 'running' && begunRuns.has(id))
      if (isOpen) await failRun(run, msg === 'UserCancel' ? cancelText : msg)
    } else if (engine.run.endTime) {
      await persistRunState(engine.run)
      runningWorkflowEngines.delete(id)
    }
  },

  requestCancelFunc: id => runningWorkflowEngines.get(id)?.cancel(),
}

async function work(run: WorkflowLogRecord, { isContinue, stopNodeId }: WorkflowRunParams, { signal, rest }: TaskRun) {
  const { id } = run
  const writer = createWriter(run)
  const engine = createWorkflowEngine(completeDocument(run.data), {
    isContinue,
    stopNodeId,
    save: writer.now,
    callUserCode: (nodeId, call) => callUserCode(id, nodeId, call),
    ...keepRecord(run, writer.soon, rest),
  })
  if (signal.aborted) engine.cancel()
  const ended = engine.result().then(writer.end, error => {
    runningWorkflowEngines.delete(id)
    return failRun(run, faultText(error))
  })
  runningWorkflowEngines.set(id, { cancel: engine.cancel, run, ended })
  await ended
  runningWorkflowEngines.delete(id)
}

const inTurn = createTurns<number>()

const storeRun = (run: WorkflowLogRecord) =>
  inTurn(run.id, () => {
    const { id, pauseByType, pauseById, data, status, statusMsg, startTime, endTime } = run
    const state = { pauseByType: pauseByType || '', pauseById: String(pauseById || ''), status, statusMsg }
    return WorkflowLogService.update(id, { ...state, data, startTime, endTime })
  })

async function persistRunState(run: WorkflowLogRecord) {
  await storeRun(run)
  await WorkflowService.showRun(run)
}

/** Tells the listeners what the engine tells, and keeps the run's record up to date. */
function keepRecord(run: WorkflowLogRecord, save: () => void, rest: TaskRun['rest']): WorkflowListener {
  const tell =
    <Name extends keyof WorkflowListener>(name: Name, keep?: WorkflowListener[Name]) =>
    (...args: Parameters<NonNullable<WorkflowListener[Name]>>) => {
      fireChange(run, name, ...args)
      ;(keep as ((...args: unknown[]) => void) | undefined)?.(...args)
      if (name !== 'onLog') save()
    }
  return {
    onNodeStatusChange: tell('onNodeStatusChange'),
    onNodeDataChange: tell('onNodeDataChange'),
    onNodeStart: tell('onNodeStart', (_document, _id, { node }) => {
      Object.assign(run, { status: 'running', statusMsg: '' })
      // The node's task answers for itself.
      rest(node.type === 'FunctionCall')
    }),
    onNodeFinish: tell('onNodeFinish', (_document, _id, { pauseByType, pauseById }) => {
      if (pauseByType && pauseById) Object.assign(run, { pauseByType, pauseById })
    }),
    onStatusChange: tell('onStatusChange', (_, status, statusMsg) => Object.assign(run, { status, statusMsg })),
    onFinish: tell('onFinish', ({ status }, _success, errors) => {
      Object.assign(run, { status, statusMsg: errors.join(', ') || '执行完成', endTime: Date.now() })
    }),
    onLog: tell('onLog'),
  }
}

/** Ends a run that cannot end itself. */
export async function failRun(run: WorkflowLogRecord, statusMsg: string) {
  const { data } = run
  for (const { properties } of completeDocument(data).nodes)
    if (properties.status === 'running') Object.assign(properties, { status: 'error', statusMsg })
  Object.assign(run, { status: 'error', statusMsg, endTime: Date.now() })
  data.status = 'error'
  await persistRunState(run)
  fireChange(run, 'onStatusChange', data, 'error', statusMsg)
  fireChange(run, 'onFinish', data, false, [statusMsg], new Map())
}
