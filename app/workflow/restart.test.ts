import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { openLives } from '../../test/lives'

test('runs go on after the application was killed, and submit no task twice', async () => {
  const { dataRoot, start, select } = openLives(join(import.meta.dirname, 'restart.fixture.ts'))
  const read = (file: string) => (existsSync(join(dataRoot, file)) ? readFileSync(join(dataRoot, file), 'utf8') : '')
  const runs = () =>
    select('SELECT workflow.name, status, statusMsg FROM workflow_log JOIN workflow ON workflow.id = workflowId')

  const kill = start('1')
  await eventually(() => expect(read('storage/workflow.json')).toMatch(/"userCode": \{\s*"/))
  await kill()

  start('2')
  const points = ['accepted', 'made', 'noted', 'submitted', 'ended', 'behind']
  const ended = points.map(name => ({ name, status: 'success', statusMsg: '执行完成' }))
  // It was to stop behind its first node.
  ended.splice(2, 0, { name: 'halfway', status: 'pause', statusMsg: '执行完成' })
  const endless = { name: 'endless', status: 'error', statusMsg: '节点 endless 的脚本没有返回，运行已停止' }
  await eventually(() => expect(runs()).toEqual([...ended, endless]))

  const tasks = new Set(read('calls').trim().split('\n'))
  const titles = [...tasks].map(call => call.replace(/ \d+$/, ''))
  expect(titles.sort()).toEqual(['halfway-1', ...points.flatMap(name => [`${name}-1`, `2 ${name}-2`])].sort())
})
