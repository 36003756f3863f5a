import '../../test/mapi'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { defineRunner } from '../task/defineRunner'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'
import type { WorkflowDocument } from './document'
import { draw } from './fixture'
import { defineFunctionNode } from './functionNode'
import { functionCallRegistry } from './functions'
import { workflowRun } from './run'
import { WorkflowLogService, WorkflowService } from './service'
import { useWorkflowStore } from './store'

/** Hands a text on once the user has confirmed it. */
const asks = defineRunner<{ text: string }, { Ask: void; Write: void }>({
  biz: 'Asks',
  steps: { Ask: { pause: 'common.confirm' }, Write: () => {} },
  result: () => ({}),
  outputs: {},
})
const asksNode = defineFunctionNode({
  ...{ runner: asks, title: 'common.confirm', description: 'common.confirm', icon: '' },
  inputs: { Text: { ask: 'text', type: 'text' } },
  required: { text: 'error.selectFile' },
  outputs: {},
})
const asking = {
  type: 'FunctionCall',
  functionCallName: 'Asks',
  inputFields: [{ ...asksNode.inputFields[0], value: 'a' }],
}

const store = useWorkflowStore()

beforeAll(() => {
  for (const kind of [asks, workflowRun]) useTaskStore().register(kind.biz, kind)
  functionCallRegistry.push(asksNode)
  store.init()
})
afterAll(() => void functionCallRegistry.pop())

async function start(data: WorkflowDocument) {
  const workflowId = await WorkflowService.insert({ name: 'test', data })
  const { id } = await store.submit(workflowId, 0, data)
  const run = async () => (await WorkflowLogService.get(id))!
  const workflow = async () => (await WorkflowService.get(workflowId))!
  const ended = (status: string) => eventually(async () => expect((await run()).status).toBe(status))
  return { workflowId, id, run, workflow, ended }
}
const stateOf = ({ nodes }: WorkflowDocument, id: string) => nodes.find(node => node.id === id)!.properties

test('a run waits for the user at a task, and goes on by itself when the task has succeeded', async () => {
  const { run, ended, workflow } = await start(draw({ ask: asking, end: { type: 'Variable' } }, 'start ask end'))
  await ended('pause')
  const taskId = (await run()).pauseById
  expect(await TaskService.get(taskId)).toMatchObject({ type: 2, title: 'ask-ask', modelConfig: { text: 'a' } })
  await TaskService.update(taskId, { jobResult: { step: 'Write' } })
  await useTaskStore().dispatch('Asks', taskId)
  await ended('error')
  expect(await run()).toMatchObject({ seqId: 1, statusMsg: '节点 end: 变量路径未配置' })
  expect(stateOf((await workflow()).data, 'ask')).toMatchObject({
    status: 'success',
    runData: { taskId: Number(taskId) },
  })
  expect(await TaskService.list('Asks', 2)).toHaveLength(1)
})
