/**
 * Runs of workflows in a process of their own, which a test can kill. In its first life every run stops for ever at the
 * point that its first node's title names; the second life only takes up what is left.
 */
import { appendFileSync } from 'node:fs'
import { dataRoot } from '../../test/mapi'
import { useServerStore } from '../server/store'
import { defineRunner } from '../task/defineRunner'
import { startTasks } from '../task/runtime'
import { draw } from './fixture'
import { defineFunctionNode } from './functionNode'
import { functionCallRegistry } from './functions'
import { workflowRun } from './run'
import { WorkflowLogService, WorkflowService } from './service'
import { useWorkflowStore } from './store'

const isFirst = process.env.VELMORA_TEST_LIFE === '1'
const note = (text: string) => appendFileSync(`${dataRoot}/calls`, `${text}\n`)

const reached = new Set<string>()
function stop(point: string) {
  reached.add(point)
  if (reached.size === points.length) void runEndless()
  return new Promise<never>(() => {})
}

const trial = defineRunner<object, { Make: void }>({
  biz: 'Trial',
  steps: {
    async Make({ record: { title, id } }) {
      note(`${title} ${id}`)
      for (const point of ['made', 'halfway']) if (isFirst && title === `${point}-1`) await stop(point)
    },
  },
  result: () => ({}),
  outputs: {},
})
functionCallRegistry.push(
  defineFunctionNode({
    runner: trial,
    title: 'common.confirm',
    description: 'common.confirm',
    icon: '',
    inputs: {},
    required: {},
    outputs: {},
  }),
)

/** The first write that a run no longer comes to. */
const lost = {
  submitted: /"title":"submitted".*"taskId":/,
  ended: /"title":"ended"[^}]*"status":"success"/,
  behind: /"title":"2 behind"[^}]*"status":"running"/,
}
const points = ['made', 'halfway', 'noted', ...Object.keys(lost)]

if (isFirst) {
  const { update } = $mapi.db
  let notedTask = 0
  $mapi.db.update = async (sql, params = []) => {
    const text = params.join()
    const point = Object.entries(lost).find(([, what]) => what.test(text))?.[0]
    if (point) return stop(point)
    notedTask ||= Number(/"title":"noted".*"taskId":(\d+)/.exec(text)?.[1] ?? 0)
    if (sql.includes('data_task') && params.at(-1) === notedTask) return stop('noted')
    return update(sql, params)
  }
}

const store = useWorkflowStore()
store.init()
const restored = startTasks([trial, workflowRun], useServerStore()).then(store.restoreForTask)

const task = { type: 'FunctionCall', functionCallName: 'Trial' }
async function save(name: string, first: Partial<Parameters<typeof draw>[0][string]> = {}) {
  const data = draw({ 1: { ...task, title: name, ...first }, 2: { ...task, title: `2 ${name}` } }, 'start 1 2')
  return { data, workflowId: await WorkflowService.insert({ name, data }) }
}
async function submit(name: string, first?: Parameters<typeof draw>[0][string]) {
  const { data, workflowId } = await save(name, first)
  await store.submit(workflowId, 0, data, name === 'halfway' ? { stopNodeId: '1' } : {})
}

if (isFirst) {
  await restored
  // An outside program has sent it. It shows how the run before has ended.
  await WorkflowLogService.insert(await save('accepted', { status: 'success' }))
  for (const point of points) await submit(point)
}

/** Blocks the whole process, so it comes last. */
const runEndless = () =>
  submit('endless', { type: 'IfElse', data: { type: 'code', code: 'function () { for (;;); }' } })
