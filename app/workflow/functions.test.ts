import '../../test/mapi'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expected, toolCases, withClips } from '../../test/cases'
import { describeMedia, openClips } from '../../test/clips'
import { kinds } from '../kinds'
import { useTaskStore } from '../task/store'
import { createWorkflowEngine } from './engine'
import { draw } from './fixture'
import { functionCallColor, functionCallRegistry } from './functions'

const { clip, remove } = openClips()

beforeAll(() => kinds.forEach(kind => useTaskStore().register(kind.biz, kind)))
afterAll(remove)

async function run(functionCallName: string, ask: Record<string, unknown>) {
  const { inputFields, outputFields, asks } = functionCallRegistry.find(({ name }) => name === functionCallName)!
  const files = Object.fromEntries(Object.values(asks).map(asked => [asked, ask[asked] ?? '']))
  const tool = {
    ...{ type: 'FunctionCall', functionCallName, outputFields, data: ask },
    inputFields: inputFields.map(field => ({ ...field, value: `@RAW(\${start.${asks[field.name]}})` })),
  }
  const document = draw({ tool }, 'start tool', files)
  const { errors } = await createWorkflowEngine(document).result()
  return (
    errors[0] ?? Object.values(document.nodes[1].properties.runOutputs!).filter(Boolean).map(describeMedia).join('; ')
  )
}

const cases = toolCases
  .filter(({ biz, needsWindow }) => !needsWindow && functionCallRegistry.some(({ name }) => name === biz))
  .map(({ biz, cases: [[ask, result]] }) => [biz, ask, result] as const)

test.concurrent.each(cases)('%s as a node makes of %o what the tool makes: %s', async (biz, ask, result) => {
  expect(await run(biz, withClips(ask, clip))).toBe(expected(result))
})

test('a node tells what is missing before it submits a task', async () => {
  expect(await run('VideoSpeed', {})).toBe('节点 tool: 执行错误: 参数错误：缺少视频文件')
  expect(await run('VideoSubtitle', {})).toBe('节点 tool: 执行错误: 参数错误：缺少 视频文件, 字幕文件')
})

test('each function keeps its colour', () => {
  const names = ['VideoSpeed', 'VideoZoom', 'AudioNormal', '']
  expect(names.map(functionCallColor)).toEqual(['#14b8a6', '#f59e0b', '#a855f7', '#3b82f6'])
})
