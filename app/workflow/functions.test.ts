/*
 * Runs tools and model functions as nodes of a small workflow and checks that they yield what the
 * shared tool cases expect. `run` feeds a single tool node from the Start node, drives the engine
 * until the document no longer pauses, and returns either the first error or a description of the
 * files made. The other tests look at what surrounds a run: settings of 0, settings nobody has
 * opened, lists as input, and messages about missing input. The clips are shared by the tests and
 * removed after the last one.
 */
import '../../test/mapi'
import { afterAll, expect, test } from 'vitest'
import { expected, toolCases, withClips } from '../../test/cases'
import { describeMedia, openClips } from '../../test/clips'
import { addNine } from '../../test/nine'
import { runnerOf } from '../../test/runner'
import { createWorkflowEngine } from './engine'
import { draw } from './fixture'
import { TaskService } from '../task/service'
import { functionCallRegistry } from './functions'

const { clip, remove } = openClips()

afterAll(remove)

/** `answer` is what the user decides when the task waits. */
async function run(functionCallName: string, ask: Record<string, unknown>, answer?: object) {
  const { inputFields, outputFields, asks } = functionCallRegistry.find(({ name }) => name === functionCallName)!
  // Start gets a field for each thing that the tool's inputs ask for, empty where the case gives
  // none, so that each reference below has a field to point to.
  const given = Object.fromEntries(Object.values(asks).map(asked => [asked, ask[asked] ?? '']))
  const tool = {
    type: 'FunctionCall',
    functionCallName,
    outputFields,
    data: ask,
    inputFields: inputFields.map(field => ({ ...field, value: `@RAW(\${start.${asks[field.name]}})` })),
  }
  const document = draw({ tool }, 'start tool', given)
  // `draw` puts Start first, so the tool is the second node. The engine changes this document in
  // place, hence `properties` shows the state after each run.
  const { properties } = document.nodes[1]
  let { errors } = await createWorkflowEngine(document).result()
  // Without a pause the loop below would be skipped, and the case would pass without its answer
  // being used.
  if (answer) expect(document.status).toBe('pause')
  // Some tools also ask whether what they have made is right.
  while (document.status === 'pause') {
    // The task must have its answer before the engine starts again. `isContinue` keeps the engine
    // from resetting the nodes, which would lose the state of the waiting task.
    await runnerOf(functionCallName).answer(properties.runData!.taskId, answer!, { status: 'queue' })
    ;({ errors } = await createWorkflowEngine(document, { isContinue: true }).result())
  }
  const files = Object.values(properties.runOutputs!).filter(Boolean)
  return errors[0] ?? files.map(describeMedia).join('; ')
}

/**
 * Of each tool only the first case is taken; tools that need a window or are no nodes are left
 * out.
 */
const cases = toolCases
  .filter(({ biz, needsWindow }) => !needsWindow && functionCallRegistry.some(({ name }) => name === biz))
  .map(({ biz, cases: [[ask, result, answer]] }) => [biz, ask, result, answer] as const)

test.concurrent.each(cases)('%s as a node makes of %o what the tool makes: %s', async (biz, ask, result, answer) => {
  expect(await run(biz, withClips(ask, clip), answer)).toEqual(expected(result))
})

test.each([
  ['AudioNormal', 'normalizationPercentage'],
  ['VideoBackground', 'videoBorderOpacity'],
  ['VideoCompress', 'compressionLevel'],
])('%s runs with 0 %% where the user has set it', (functionName, setting) => {
  // Settings listed under `settings` replace 0 by their default, those under `settingsWithZero`
  // keep it; these three must be among the latter.
  const { complete } = functionCallRegistry.find(({ name }) => name === functionName)!
  expect(complete({ [setting]: 0 })).toMatchObject({ [setting]: 0 })
})

test('a node that nobody has set up works with what its dialog would show', async () => {
  const inputFields = ['Video', 'Audio'].map(name => ({ type: 'file' as const, name, value: clip('beats.mp4') }))
  // The node has no `data`, which makes its run fall back on `untouched`.
  const document = draw(
    { tool: { type: 'FunctionCall', functionCallName: 'VideoMergeAudio', inputFields } },
    'start tool',
  )
  await createWorkflowEngine(document).result()
  // The settings cannot be read from the outputs, so the stored task is looked up.
  const task = await TaskService.get(document.nodes[1].properties.runData!.taskId)
  expect(task!.modelConfig).toMatchObject({ volume: 50, loopAudio: true, fadeInTime: 3000, fadeOutTime: 2000 })
})

test('videos are joined from the lists that other nodes have made', async () => {
  const video = clip('plain.mp4')
  // The first entry is a list written as JSON, the second a plain path: three clips of 2 s make 6
  // s.
  const ask = { videos: [JSON.stringify([video, video]), video], transitionEffect: 'none' }
  expect(await run('VideoMerge', ask)).toBe('h264 320x180 + aac, 6 s')
})

test('a node tells what is missing before it submits a task', async () => {
  expect(await run('VideoSpeed', {})).toBe('节点 tool: 执行错误: 参数错误：缺少视频文件')
  // Both missing files appear in one message here, whereas a function without a `missing` text
  // names just the first.
  expect(await run('VideoSubtitle', {})).toBe('节点 tool: 执行错误: 参数错误：缺少 视频文件, 字幕文件')
})

test('a model makes a film from a prompt, and what it lacks is named together', async () => {
  const imageToVideo = { serverName: 'nine', serverTitle: 'Nine', serverVersion: '1.0.0', param: {} }
  // The server added here gives plain.mp4 as its film, so the result has that clip's size and
  // length.
  await addNine({ imageToVideo: { url: clip('plain.mp4') } })
  const ask = { images: clip('plain.mp4'), prompt: 'it jumps', imageToVideo }
  expect(await run('ImageToVideo', ask)).toBe('h264 320x180 + aac, 2 s')
  expect(await run('ImageToVideo', {})).toMatch(/：缺少 图像, 提示文本, 视频生成服务$/)
})
