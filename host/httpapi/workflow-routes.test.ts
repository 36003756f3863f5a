import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { db, hubFiles } from '../db'
import { file } from '../services'
import { post } from './client.fixture'

const start = { type: 'Start' }
const add = (name: string, data: object | string = { nodes: [start, { type: 'LLM' }] }, createdAt = 1) =>
  db.insert('INSERT INTO workflow (name, data, createdAt) VALUES (?, ?, ?)', [
    name,
    typeof data === 'string' ? data : JSON.stringify(data),
    createdAt,
  ])

test('a run that the window does not take now is there for its next start', async () => {
  const data = { nodes: [start], status: 'success' }
  const { workflowLogId, workflowId } = await post('workflow/run', { data })
  const [workflow] = (await post('workflow/list')).list
  expect(workflow).toMatchObject({ id: Number(workflowId), name: expect.stringMatching(/^_test_\d+$/) })
  const run = db.first('SELECT status, data FROM workflow_log WHERE id = ?', [workflowLogId])!
  expect([run.status, JSON.parse(run.data)]).toEqual(['idle', { ...data, status: 'idle' }])
})

test('of several workflows of a name the newest runs', async () => {
  const [, newest] = [add('twin', undefined, 10), add('twin', 'damaged', 20), add('twin', undefined, 5)]
  const { workflowId } = await post('workflow/run-named', { name: 'twin' })
  expect(workflowId).toBe(String(newest))
})

test('a paused run is answered with its document, an unknown one as an error', async () => {
  const id = db.insert(`INSERT INTO workflow_log (status, data) VALUES ('pause', '{"nodes":[]}')`)
  const paused = { status: 'pause', statusMsg: null, logData: { nodes: [] } }
  expect(await post('workflow/query', { workflowLogId: id })).toEqual(paused)
  expect(await post('workflow/query', { workflowLogId: 9999 })).toEqual({ status: 'error', statusMsg: 'Not found' })
})

test.each([
  ['workflow/run', { data: {} }, '400 Missing workflow data'],
  ['workflow/run', { data: { nodes: [null] } }, '400 Missing workflow data'],
  ['workflow/run', { data: { nodes: [{ properties: 'x' }] } }, '400 Missing workflow data'],
  ['workflow/run', { data: { nodes: [start], edges: 'x' } }, '400 Missing workflow data'],
  ['workflow/run-named', {}, '400 Missing name'],
  ['workflow/run-named', { name: 'nobody' }, '404 Workflow not found: nobody'],
  ['workflow/query', {}, '400 Missing workflowLogId'],
  ['tools/submit', {}, '400 Missing biz'],
  ['tools/continue', { taskId: 1 }, '400 Missing taskId or stage'],
])('%s refuses %o with %s', async (path, body, refusal) => expect(await post(path, body)).toBe(refusal))

test('only what tests have left is cleaned up, with its runs, but not what these have made', async () => {
  await post('workflow/cleanup-test')
  const kept = [add('my _test_ 1'), add('Atest_1'), add('新建工作流')]
  const unnamed = ['新建工作流', 'New Workflow'].map(name => add(name, { nodes: [start] }))
  const removed = [add('_test_1767225600'), ...unnamed]
  const made = await file.hubSaveContent('made', { ext: 'mp4' })
  for (const id of [...kept, ...removed])
    db.insert('INSERT INTO workflow_log (workflowId, data) VALUES (?, ?)', [id, id === removed[0] ? made : ''])
  // The workflow shows the state of its last run, until the next one begins.
  for (const data of [made, '']) db.update('UPDATE workflow SET data = ? WHERE id = ?', [data, removed[0]])
  expect(await post('workflow/cleanup-test')).toEqual({ deleted: 3 })
  const left = db.select('SELECT workflowId FROM workflow_log WHERE workflowId >= ?', [kept[0]])
  expect(left.map(({ workflowId }) => workflowId)).toEqual(kept)
  await hubFiles.removeLeft()
  expect(existsSync(made)).toBe(true)
})
