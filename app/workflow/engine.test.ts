/*
 * Runs small drawn documents through the workflow engine and checks what it leaves in them:
 * statuses, messages, inputs and outputs. Nodes of the type Trial get their answers from the test,
 * which puts a scheduler into the shared registry. That entry stays until another replaces it, so
 * a test that depends on Trial's answers sets it before it asks for the result.
 */
import { expect, test } from 'vitest'
import type { WorkflowDocument } from './document'
import { createWorkflowEngine } from './engine'
import type { WorkflowEngineOptions } from './listener'
import { compare, draw, variables } from './fixture'
import type { NodeRunResult, NodeScheduler } from './scheduler'
import { schedulerRegistry } from './schedulers'

/** A kind of node whose answer the test gives. */
const answering = (run: NodeScheduler['run'], more?: Partial<NodeScheduler>) =>
  (schedulerRegistry.Trial = { run, ...more })
const trial = { type: 'Trial' }
const answer = (status: NodeRunResult['status'], statusMsg = ''): NodeRunResult => ({
  status,
  statusMsg,
  runOutputs: {},
})

/**
 * Makes a new engine each time, but the engine writes into `document` itself, so calling this
 * again with the same document can go on where the last run stopped. `message` keeps the text of
 * the last status change only.
 */
async function run(document: WorkflowDocument, options?: WorkflowEngineOptions) {
  let message = ''
  const onStatusChange = (_: unknown, _status: string, text: string) => void (message = text)
  const { success, errors } = await createWorkflowEngine(document, { onStatusChange, ...options }).result()
  const nodes = Object.fromEntries(document.nodes.map(({ id, properties }) => [id, properties.status]))
  return { success, errors, message, status: document.status, nodes }
}
const node = (document: WorkflowDocument, id: string) => document.nodes.find(node => node.id === id)!.properties

test('values reach the nodes behind them: by title, by variable, as text and as they are', async () => {
  const document = draw(
    {
      a: variables({
        'user.name': '${start.Name}',
        list: '@RAW(["x", {"y": 1}])',
        ['__proto__.polluted']: 'yes',
        'v1.5.size': '9',
      }),
      b: variables({
        text: 'Hi ${user.name}, ${list.1.y} of ${list.length}: ${list} ${v1.5.size}',
        lost: '[${gone}${start.x.y}]',
      }),
      c: { type: 'Trial', inputFields: [{ type: 'json', name: 'All', value: { a: ['@RAW(${list})', '${text}'] } }] },
      d: { type: 'Trial', inputFields: [{ type: 'text', name: 'Text', value: '', defaultValue: '${lost}' }] },
    },
    'start a b c d',
    { Name: '数字人' },
  )
  answering(() => answer('success'))
  expect(await run(document)).toMatchObject({ success: true, status: 'success', message: '执行成功完成' })
  const text = 'Hi 数字人, 1 of 2: ["x",{"y":1}] 9'
  expect(node(document, 'c').runInputs).toEqual({ All: { a: [['x', { y: 1 }], text] } })
  // The empty `value` lets `defaultValue` hold, and both unknown references in `lost` became empty
  // text, which leaves the brackets.
  expect(node(document, 'd').runInputs).toEqual({ Text: '[]' })
  // A variable name with `__proto__` in it must not be followed as a path into the prototype that
  // all plain objects share.
  expect({}).not.toHaveProperty('polluted')
})

test('only the way that a condition opens is taken, and ways join again', async () => {
  const document = draw(
    { if: compare('${start.n}', '==', '1'), yes: trial, no: trial, behind: trial, join: trial },
    'start if yes join, if/else no behind join',
    { n: '2' },
  )
  answering(() => answer('success'))
  // 2 is not 1, so the else way is taken. `join` has one skipped and one successful node before
  // it, and a skipped one does not hold it back.
  expect((await run(document)).nodes).toEqual({
    start: 'success',
    if: 'success',
    yes: 'success_ignore',
    no: 'success',
    behind: 'success',
    join: 'success',
  })
  expect(node(document, 'yes').statusMsg).toBe('上游条件分支未激活')
})

test('a failure stops what is behind it and nothing else', async () => {
  const document = draw({ a: trial, b: trial, behind: trial, c: trial }, 'start a behind, start b, start c')
  answering((_, { node }) => {
    if (node.id === 'a') throw new Error('no luck')
    return node.id === 'b' ? answer('error') : answer('success', '未知错误')
  })
  // What is thrown and what is answered as an error both end up in `errors`; an error without a
  // text is given one. `behind` stays idle, while `c` still runs although two others failed.
  expect(await run(document)).toEqual({
    success: false,
    errors: ['节点 a: 执行错误: Error: no luck', '节点 b: 未知错误'],
    message: '执行完成但有错误',
    status: 'error',
    nodes: { start: 'success', a: 'error', b: 'error', behind: 'idle', c: 'success' },
  })
  expect(node(document, 'c').statusMsg).toBe('')
})

test.each<[string, WorkflowDocument, string]>([
  ['needs a node that failed', draw({ a: trial, b: trial, join: trial }, 'start a join, start b join'), 'join'],
  ['needs a node that nothing leads to', draw({ a: trial, b: trial }, 'start a, b a'), 'a'],
])('a run ends with a reason when a node %s', async (_, document, id) => {
  answering((_, { node }) => answer(node.id === 'b' ? 'error' : 'success'))
  // `toMatchObject` compares lists in full length, so this reason is the only entry: in the first
  // case the failure of `b` is not listed beside it.
  expect(await run(document)).toMatchObject({
    success: false,
    status: 'error',
    errors: [`节点 ${id} 无法执行，可能是上游节点未成功`],
  })
  expect(node(document, id).statusMsg).toBe('上游节点未成功，无法执行')
})

test('a run stops at a node or at a pause, and goes on there without doing anything twice', async () => {
  const document = draw({ a: trial, b: trial, c: trial }, 'start a b c')
  const calls: string[] = []
  answering((_, { node, runData }) => {
    calls.push(node.id)
    // The first call leaves a `taskId` and pauses. The engine keeps it in the document, so the
    // second call finds it and succeeds.
    if (node.id === 'b' && !runData.taskId) return { ...answer('pause'), runData: { taskId: 1 } }
    return answer('success')
  })
  expect(await run(document, { stopNodeId: 'a' })).toMatchObject({
    success: true,
    status: 'pause',
    message: '在节点 a 停止',
  })
  expect(await run(document, { isContinue: true })).toMatchObject({ status: 'pause', message: '节点 b 暂停执行' })
  expect(await run(document, { isContinue: true })).toMatchObject({ status: 'success' })
  // `a` succeeded before the first stop and is not called again; `b` is called twice because a
  // pause is not a success.
  expect(calls).toEqual(['a', 'b', 'b', 'c'])
})

test('a run that is to stop at a node fails with it', async () => {
  answering(() => answer('error', 'no luck'))
  const document = draw({ a: trial, b: trial }, 'start a b')
  const failed = { success: false, status: 'error', errors: ['节点 a: no luck'] }
  // The failure wins over the stop: the status is "error", not the "pause" that a successful `a`
  // would have led to.
  expect(await run(document, { stopNodeId: 'a' })).toMatchObject(failed)
})

test('a cancelled run ends at once, whatever it waits for, and drops the late answer', async () => {
  const document = draw({ a: trial, b: trial }, 'start a b')
  // The promise calls its function at once, so the real `resolve` has replaced this empty one
  // before anybody can use it.
  let answerLate = (_: NodeRunResult) => {}
  const late = new Promise<NodeRunResult>(resolve => (answerLate = resolve))
  const engine = createWorkflowEngine(document)
  answering(() => {
    engine.cancel()
    return late
  })
  // `late` is still open here, so the result can only come if the engine does not wait for the
  // node's answer.
  expect(await engine.result()).toMatchObject({ success: false, errors: ['用户手动取消'] })
  answerLate({ ...answer('success'), runOutputs: { Text: 'late' } })
  // Lets reactions that were put on the promise earlier run first, so that a late write would show
  // in the checks below.
  await late
  expect(node(document, 'a')).toMatchObject({ status: 'error', statusMsg: '用户手动取消', runOutputs: {} })
  expect(node(document, 'b').status).toBe('idle')
})

test('a workflow without a beginning fails', async () => {
  // The edges stay and only the nodes are gone; the run has to report this as a failed result
  // instead of throwing.
  const document = { ...draw({ a: trial }, 'start a'), nodes: [] }
  expect(await run(document)).toMatchObject({ status: 'error', errors: ['工作流必须至少有一个 Start 节点'] })
})
