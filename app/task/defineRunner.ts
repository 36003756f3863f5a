/**
 * What a task of several steps does. Its row tells which step it has reached and what each has left, so that it goes on
 * there after a failure, a restart, a busy server, or an answer of the user.
 */
import { Fault } from '../../contract/fault'
import { translate, type TextKey } from '../lang'
import { isGone, removeUnusedFiles } from '../lib/hub'
import { useTaskStore } from './store'
import { fireChange } from './change'
import type { Watch } from './ffmpeg/run'
import type { TaskId, TaskRun } from './queue'
import { TaskType, type TaskRecord, type TaskStatus } from './row'
import type { TaskKind } from './runtime'
import { TaskService } from './service'
import { waitTaskResult } from './wait'

interface StepInput<Ask, Job> {
  /** What the user or a workflow wants: the row's `modelConfig`. */
  ask: Ask
  /** What the steps before this one have left. */
  job: Job
  /** The task's row as this run found it. */
  record: TaskRecord
  /** Hand it on to whatever takes long, which must end with the task. */
  watch: Required<Watch>
  /** For what must not wait until the step is done, or is changed by the user meanwhile. */
  change: TaskRun['change']
  writeText: TaskRun['writeText']
}

/** The answer of a step whose server is busy: it is called again a second later. */
export const retry = Symbol('retry')

/** The answer of a step that has written into its entry itself what it leaves, with `change`. */
export const written = Symbol('written')

type Answer<Left> = Left | typeof retry | typeof written
type Work<Ask, Job, Left> = (input: StepInput<Ask, Job>) => Answer<Left> | Promise<Answer<Left>>

/** Waits until the user has confirmed or changed what the step has left. */
interface UserStep<Ask, Job, Left> {
  /** Tells the user what the task waits for. */
  pause: TextKey
  /** The lists that the answer holds, with an entry as each must be. Without any the user only agrees. */
  lists?: Record<string, object>
  /** Only tasks of this type wait, others pass. */
  type?: TaskType
  work?: Work<Ask, Job, Left>
}

type Files = Record<string, string>

interface RunnerDefinition<Ask, Job> {
  biz: string
  /** In the order in which they run. */
  steps: { [Name in keyof Job]: Work<Ask, Job, Job[Name]> | UserStep<Ask, Job, Job[Name]> }
  /** Steps that show nothing of themselves until they are done. */
  quiet?: (keyof Job)[]
  /** The files that the task is for. They are kept in the hub, under these names of the row's `result`. */
  result(job: Job): Files
  /** All files that the steps have made, if there are more than those. */
  made?(job: Job): string[]
  /** What a workflow gets back, and the name in `result` that holds it. */
  outputs: Files
}

export interface Runner<Ask = any, Job = any> extends TaskKind {
  /** The steps that wait for the user, each with the lists that its answer holds. */
  questions: Record<string, Record<string, object>>
  /** What the steps have left, also of a row that has not come far. Once the task has succeeded, with the kept files. */
  jobOf(record: TaskRecord): Job
  /**
   * Gives the step that waits what the user has decided, and lets the task go on behind it, where it forgets what it has
   * made of an earlier answer. A step that was answered before can be named.
   */
  answer(id: TaskId, left: object, more?: { step?: keyof Job; status?: TaskStatus }): Promise<void>
  /** For workflows: submits a task, or takes up the one that was submitted before, and answers how to wait for it. */
  Run(input: Ask & { taskId?: number | string; title: string; note?(taskId: number): Promise<unknown> }): Promise<{
    taskId: number | string
    result: Awaited<ReturnType<typeof waitTaskResult>>
  }>
}

/** A step that has nothing to do but to be shown. */
export const pass = () => {}

export function defineRunner<Ask extends object, Job extends Record<keyof Job, object | void>>(
  definition: RunnerDefinition<Ask, Job>,
): Runner<Ask, Job> {
  const { biz, result, made, outputs, quiet = [] } = definition
  const steps = new Map(Object.entries<Work<Ask, Job, any> | UserStep<Ask, Job, any>>(definition.steps))
  const names = [...steps.keys()]

  /** Each step has an entry, so that nobody need ask whether it has come to it. */
  const entriesOf = (jobResult: TaskRecord['jobResult']): Record<string, any> =>
    Object.fromEntries(names.map(name => [name, { status: 'queue', ...jobResult[name] }]))

  /** What the row is told when a step begins. */
  const begun = (name: string) =>
    name === 'End' || quiet.includes(name as keyof Job) ? {} : { [name]: { status: 'running' } }

  async function runFrom(first: string, record: TaskRecord, run: TaskRun) {
    const job = entriesOf(record.jobResult)
    // The user's answer has moved the task on from where it waited.
    for (const entry of Object.values(job)) if (entry.status === 'pending') entry.status = 'success'
    const watch = { signal: run.signal, onProgress: run.updatePercent }
    const { change, writeText } = run
    const input = { ask: record.modelConfig as Ask, job: job as Job, record, watch, change, writeText }
    const states = Object.entries(job).map(([name, { status }]) => [name, { status }])
    const jobResult = { step: first, ...Object.fromEntries(states), ...begun(first) }
    await run.update({ ...freshStart(record), jobResult })

    for (const name of names.slice(names.indexOf(first))) {
      run.cancelCheck()
      const step = steps.get(name)!
      const isWork = typeof step === 'function'
      const next = names[names.indexOf(name) + 1] ?? 'End'
      fireChange({ biz, bizId: record.id }, 'running')
      const waits = !isWork && (step.type ?? record.type) === record.type
      // Nobody can answer for a video that is gone, and what follows the answer needs it.
      const { video } = record.modelConfig
      if (waits && next !== 'End' && video && !(await $mapi.file.exists(video)))
        throw new Fault(`FileNotFound: ${video}`)
      const left = isWork || waits ? await (isWork ? step : step.work)?.(input) : undefined
      if (left === retry) return 'retry'
      Object.assign(job[name], left === written ? (await read(record.id)).jobResult[name] : left)
      if (waits) {
        await run.update({ jobResult: { [name]: { ...left, status: 'pending' } } })
        return 'success'
      }
      await run.update({ jobResult: { step: next, [name]: { ...left, status: 'success' }, ...begun(next) } })
      // It was cancelled at the last moment: no row names what it has made.
      if (run.over) await removeUnusedFiles(filesOf({ [name]: left }))
    }
    return 'success'
  }

  async function keepResult({ id, jobResult, result: old }: TaskRecord) {
    const files = Object.entries(result(entriesOf(jobResult) as Job))
    const temp = await $mapi.file.tempRoot()
    const isTemp = (file?: string) => !!file?.startsWith(temp)
    // A step may have put its file into the hub itself.
    const keep = (file: string) => $mapi.file.hubSave(file, { ignoreWhenInHub: true, isFinal: isTemp(file) })
    const saved = files.map(async ([name, file]) => [name, file === '' ? '' : await keep(file)])
    const kept: Files = Object.fromEntries(await Promise.all(saved))
    await TaskService.change(id, row => ({
      status: 'success',
      ...withoutRest(row),
      endTime: Date.now(),
      result: { ...row.result, ...kept },
      jobResult: withKept(row.jobResult, kept),
    }))
    // The user may have answered once more: then there is an old result, too.
    await removeUnusedFiles([...filesOf(jobResult), ...Object.values(old)])
  }

  /** The same with the files of the result where the steps name their own, which are gone by then. */
  function withKept<Entries extends object>(job: Entries, kept: Files): Entries {
    const places = new Map(Object.entries(result(entriesOf(job) as Job)).map(([name, file]) => [file, kept[name]]))
    return JSON.parse(JSON.stringify(job), (_, value) => places.get(value) || value)
  }

  /**
   * The finished step to do again, if any: a file that it has made is gone for good, and still needed. The temp folder keeps
   * what could not be saved for a day only.
   */
  async function lostStep({ jobResult }: TaskRecord, reached: string) {
    const place = [...names, 'End'].indexOf(reached)
    const [finished, left] = [names.slice(0, place), names.slice(place)]
    // What lies before an answer of the user stays: the answer would go with it.
    const answered = finished.findLastIndex(name => 'lists' in steps.get(name)!)
    // Once the result is made, nothing else is missed.
    const neededOf = left.some(name => typeof steps.get(name) === 'function') ? filesOf : resultOf
    for (const name of finished.slice(answered + 1))
      // All at once: a novel has thousands.
      if ((await Promise.all(neededOf({ [name]: jobResult[name] }).map(isGone))).includes(true)) return name
  }

  const resultOf = (jobResult: TaskRecord['jobResult']) =>
    Object.values(result(entriesOf(jobResult) as Job)).filter(Boolean)

  const filesOf = (jobResult: TaskRecord['jobResult']) =>
    made?.(entriesOf(jobResult) as Job).filter(Boolean) ?? resultOf(jobResult)

  return {
    biz,
    questions: Object.fromEntries(
      [...steps].flatMap(([name, step]) => (typeof step === 'function' ? [] : [[name, step.lists ?? {}]])),
    ),

    async runFunc(bizId, _param, run) {
      const record = await read(bizId)
      const reached = record.jobResult.step || names[0]
      const step = (await lostStep(record, reached)) ?? reached
      if (step === 'End') return 'success'
      if (!steps.has(step)) throw new Fault(`${biz}.runFunc: unknown jobResult.step: ${step}`)
      return runFrom(step, record, run)
    },

    async successFunc(bizId) {
      const record = await read(bizId)
      const name = record.jobResult.step
      if (name === 'End') return record.status === 'success' ? undefined : keepResult(record)
      const step = steps.get(name)
      if (!step) throw new Fault(`${biz}.successFunc: unknown jobResult.step: ${name}`)
      if (typeof step === 'function') return useTaskStore().dispatch(biz, bizId) // the user was faster
      await TaskService.update(bizId, { status: 'pause', statusMsg: translate(step.pause), endTime: Date.now() })
    },

    async failFunc(bizId, statusMsg) {
      await TaskService.update(bizId, { status: 'fail', statusMsg, endTime: Date.now() })
    },

    /** What a server tells while it works for a step is not the row's own progress. */
    update() {},

    cleaner: async ({ jobResult }) => ({ files: filesOf(jobResult) }),

    jobOf(record) {
      const job = entriesOf(record.jobResult)
      // Rows of earlier versions still name the files that are gone.
      return (record.status === 'success' ? withKept(job, record.result) : job) as Job
    },

    async answer(id, left, { step, ...status } = {}) {
      let outdated: string[] = []
      const answer = ({ jobResult }: TaskRecord) => {
        const place = names.findIndex(name => (step ? name === step : jobResult[name]?.status === 'pending'))
        if (place < 0) return
        const name = names[place]
        const [kept, later] = [names.slice(0, place), names.slice(place + 1)].map(some =>
          Object.fromEntries(some.map(name => [name, jobResult[name]])),
        )
        outdated = filesOf(later)
        const next = names[place + 1] ?? 'End'
        // Other steps are shown as done because one follows. The last one says so itself.
        const entry = { ...jobResult[name], ...left, ...(next === 'End' && { status: 'success' }) }
        return { statusMsg: '', ...status, jobResult: { step: next, ...kept, [name]: entry } }
      }
      await TaskService.change(id, answer, { mergeResult: false })
      useTaskStore().forgetCancel(biz, id)
      await useTaskStore().dispatch(biz, id)
      await removeUnusedFiles(outdated)
    },

    async Run({ taskId, title, note, ...ask }) {
      if (taskId) await TaskService.startNoted(taskId)
      const id = taskId || (await TaskService.submit({ biz, type: TaskType.System, title, modelConfig: ask }, note))
      const fill = (data: Record<string, any>, record: TaskRecord) => {
        for (const [name, field] of Object.entries(outputs)) data[name] = record.result[field] ?? ''
      }
      return { taskId: id, result: await waitTaskResult(id, fill) }
    },
  }
}

async function read(bizId: TaskId) {
  const record = await TaskService.get(bizId)
  if (!record) throw new Fault('record not found')
  return record
}

/** The time for which it has rested, as while the user answers, is none of the task's own. */
const withoutRest = ({ startTime, endTime }: TaskRecord) =>
  startTime && endTime ? { startTime: startTime + Date.now() - endTime } : {}

/** A task that was stopped before no longer tells why, nor how far it had got. */
const freshStart = (record: TaskRecord) =>
  ({
    status: 'running',
    statusMsg: '',
    ...withoutRest(record),
    endTime: 0,
    ...(record.result.percent && { result: { percent: 0 } }),
  }) as const
