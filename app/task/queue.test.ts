import { openPage } from '../../test/mapi'
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventually } from '../../test/eventually'
import { translate } from '../lang'
import { useTaskStore } from './store'
import { onChange } from './change'
import type { DispatchOption, TaskBiz, TaskRun } from './queue'
import { taskTable, updateDelayAndFireChange, updatePercent, type TaskStatus } from './row'
import { TaskService } from './service'

const queue = useTaskStore()

/** A task of a kind of its own, which writes its end down as every kind does. */
async function submit(kind: Partial<TaskBiz>, option?: DispatchOption) {
  const id = await taskTable.insert(['status'], { status: 'queue' })
  const biz = `Trial${id}`
  await taskTable.update(id, { biz })
  const heard: string[] = []
  onChange(biz, (_id, type) => void heard.push(type))
  queue.register(biz, {
    runFunc: async () => 'success',
    successFunc: async () => void (await TaskService.update(id, { status: 'success' })),
    failFunc: async (_id, statusMsg) => void (await TaskService.update(id, { status: 'fail', statusMsg })),
    ...kind,
  })
  await queue.dispatch(biz, id, {}, { queryInterval: 10, ...option })
  const row = async () => (await TaskService.get(id))!
  const ended = () => eventually(() => expect(heard.join()).toMatch(/success|fail/))
  return { id, biz, heard, row, ended }
}

const fail = () => Promise.reject('no luck')
const never = () => new Promise<never>(() => {})
/** Gives these answers, one a call. */
const say = <Answer>(...answers: Answer[]) => {
  const left = [...answers]
  return async () => left.shift()!
}

const failOnce = (reason: string) => {
  const answers = [() => Promise.reject(reason), async () => 'success' as const]
  return () => answers.shift()!()
}

type Case = [name: string, kind: Partial<TaskBiz>, status: TaskStatus, message: string | null, option?: DispatchOption]

test.concurrent.each<Case>([
  ['its run succeeds', {}, 'success', null],
  ['its run fails', { runFunc: fail }, 'fail', 'no luck'],
  ['its server was busy', { runFunc: say('retry', 'success') }, 'success', null],
  ["the page's process has ended under it", { runFunc: failOnce('The page process has ended') }, 'success', null],
  ['its queries succeed', { runFunc: say('querying'), queryFunc: say('running', 'success') }, 'success', null],
  ['a query finds a failure', { runFunc: say('querying'), queryFunc: say('fail') }, 'fail', ''],
  ['a query fails', { runFunc: say('querying'), queryFunc: fail }, 'fail', 'no luck'],
  ['its result cannot be kept', { successFunc: fail }, 'fail', 'no luck'],
  ['it takes too long', { runFunc: never }, 'fail', translate('error.processTimeout'), { timeout: 10 }],
])('a task ends once when %s', async (_, kind, status, statusMsg, option) => {
  const task = await submit(kind, option)
  await task.ended()
  expect(await task.row()).toMatchObject({ status, statusMsg })
  expect(task.heard.filter(type => type !== 'running')).toEqual([status])
})

test('the time that the machine sleeps is no time at work', async () => {
  let finish = () => {}
  const task = await submit({ runFunc: () => new Promise(done => (finish = () => done('success'))) })
  await eventually(() => expect(task.heard).toEqual(['running']))
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 86_400_000 })
  // It comes before the queue is looked through again.
  await (await submit({})).ended()
  finish()
  await task.ended()
  expect((await task.row()).status).toBe('success')
})

test('a task that waits for its turn goes on when the clock is set back', async () => {
  const task = await submit({ runFunc: say('retry', 'success') })
  await eventually(() => expect(task.heard).toEqual(['running']))
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 8 * 3_600_000 })
  await task.ended()
})

test('an end that cannot be written is written as soon as it can be', async () => {
  const writes = [fail, async (id: number) => void (await TaskService.update(id, { status: 'fail' }))]
  const task = await submit({ runFunc: fail, failFunc: id => writes.shift()!(id) })
  await task.ended()
  expect(await task.row()).toMatchObject({ status: 'fail' })
  expect(writes).toEqual([])
})

test('tasks that need the same server use it in their order, and ask it one at a time while it is busy', async () => {
  const calls: string[] = []
  const asked: (() => void)[] = []
  const speak = (name: string, ...answers: ('retry' | 'success')[]) =>
    submit({
      // What the first one needs is found out last.
      needs: () =>
        new Promise(resolve => {
          asked.unshift(() => resolve('server'))
          if (asked.length === 3) asked.forEach((answer, place) => setTimeout(answer, place * 20))
        }),
      async runFunc() {
        calls.push(name)
        return answers.shift()!
      },
    })
  const tasks = [await speak('a', 'retry', 'success'), await speak('b', 'success'), await speak('c', 'success')]
  for (const { ended } of tasks) await ended()
  expect(calls).toEqual(['a', 'a', 'b', 'c'])
})

test('a cancelled task stays cancelled, and its work stops', async () => {
  let refused: unknown
  const task = await submit({
    async runFunc(id, _param, run) {
      run.updatePercent(0.1)
      run.updatePercent(0.2)
      const program = await $mapi.app.spawnShell('sleep 60')
      run.signal.addEventListener('abort', () => program.stop())
      queue.requestCancel(task.biz, String(id))
      await program.result()
      run.updateDelayAndFireChange({ status: 'running' })
      await run.update({ status: 'running', result: { late: true } })
      await Promise.all([updatePercent.flush(id), updateDelayAndFireChange.flush(id)])
      try {
        run.cancelCheck()
      } catch (thrown) {
        refused = thrown
      }
      return 'success'
    },
  })
  await eventually(() => expect(refused).toMatchObject({ message: translate('task.cancelled') }))
  await task.ended()
  expect(await task.row()).toMatchObject({ status: 'fail', statusMsg: 'UserCancel', result: { percent: 0.1 } })
  expect(task.heard.filter(type => /success|fail/.test(type))).toEqual(['fail'])
})

test('no task runs twice at a time', async () => {
  const runs: { run: TaskRun; settle: (answer: 'success') => void }[] = []
  const task = await submit({ runFunc: (_id, _param, run) => new Promise(settle => void runs.push({ run, settle })) })
  const again = () => queue.dispatch(task.biz, task.id)
  const other = async () => (await submit({})).ended()
  await again()
  await other()
  queue.requestCancel(task.biz, task.id)
  await task.ended()

  // Tried again while what was given up has not stopped yet.
  await again()
  await other()
  expect(runs).toHaveLength(1)
  runs[0].settle('success')
  await eventually(() => expect(runs).toHaveLength(2))
  runs[1].settle('success')
  await eventually(async () => expect(await task.row()).toMatchObject({ status: 'success' }))
  expect(runs).toHaveLength(2)
})

test('what was held back is written before the end, and nothing after it', async () => {
  const task = await submit({
    async runFunc(id, _param, run) {
      for (const percent of [0.1, 0.9]) run.updatePercent(percent)
      for (const step of ['Cut', 'Join']) run.updateDelayAndFireChange({ status: 'running', jobResult: { step } })
      // Work that knows of no run, such as a server's event.
      void updateDelayAndFireChange(id, { status: 'running', jobResult: { step: 'Mix' } })
      return 'success'
    },
  })
  await task.ended()
  void updateDelayAndFireChange(task.id, { status: 'running' })
  await TaskService.update(task.id, { title: 'late' })
  expect(await task.row()).toMatchObject({ status: 'success', result: { percent: 0.9 }, jobResult: { step: 'Mix' } })
})

test('a task that succeeds when it is tried again no longer tells why it failed', async () => {
  const answers = [fail, say('success')]
  const task = await submit({ runFunc: () => answers.shift()!() as Promise<'success'> })
  await task.ended()
  // The second of two clicks, as it were.
  queue.requestCancel(task.biz, task.id)
  await TaskService.retry(await task.row())
  await eventually(async () => expect(await task.row()).toMatchObject({ status: 'success', statusMsg: '', endTime: 0 }))
})

test('what an earlier run left for one server goes on in its old order, whatever its kinds', async () => {
  const done: number[] = []
  const runFunc = async (id: number) => (done.push(id), 'success' as const)
  const kinds = ['Late', 'Early']
  for (const biz of kinds)
    queue.register(biz, { needs: async () => 'server', runFunc, successFunc: async () => {}, failFunc: never })
  const ids: number[] = []
  for (const biz of ['Early', 'Late', 'Early'])
    ids.push(await taskTable.insert(['biz', 'status'], { biz, status: 'queue' }))
  await TaskService.restoreForTask(kinds)
  await eventually(() => expect(done).toEqual(ids))
})

test('a task at whose work the page crashes twice fails with the reason; tried again, it counts anew', async () => {
  const pages: string[] = []
  const worksIn = (name: string) => ({
    async runFunc(id: number) {
      await TaskService.update(id, { status: 'running' })
      pages.push(name)
      return never()
    },
  })
  const { biz, row } = await submit(worksIn('first'))
  async function crash(next: string) {
    openPage()
    useTaskStore().register(biz, { ...queue.get(biz)!, ...worksIn(next) })
    await TaskService.restoreForTask(biz)
  }
  const begins = (name: string) => eventually(() => expect(pages.at(-1)).toBe(name))

  await begins('first')
  await crash('second')
  expect((await row()).status).toBe('queue')
  await begins('second')
  await crash('third')
  const end = { status: 'fail', statusMsg: translate('error.pageCrashed') }
  await eventually(async () => expect(await row()).toMatchObject(end))
  await TaskService.retry(await row())
  await begins('third')
  await crash('fourth')
  await begins('fourth')
})
