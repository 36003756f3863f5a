/*
 * Runs single workflow nodes through the real engine and checks what they hand on, or the message
 * with which they fail. Chat and tool servers are started first, and the model store is filled
 * with models of the chat server. `drawNode` puts one node behind a start node, and `run` lets the
 * engine work on that document and then reads the node's state out of it. The file tests work in
 * one folder below `dataRoot`, where later steps build on the files that earlier ones have left.
 */
import { dataRoot } from '../../test/mapi'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { goodKey, startChatServer } from '../../test/chat-server'
import { startToolServer } from '../../test/tool-server'
import { useModelStore } from '../provider/store'
import { builtinNodeDefinitions } from './definitions'
import { createWorkflowEngine } from './engine'
import { draw } from './fixture'

// A D-Bus client that goes by this variable looks for its session bus at this path, not at that of
// the desktop where the tests run.
process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
/**
 * Both must be up before the tables below are built: `calls` reads `tools.url` while its rows are
 * created, not when a case runs.
 */
const [chat, tools] = [await startChatServer(), await startToolServer()]
afterAll(() => [chat, tools].forEach(server => server.stop()))

const models = useModelStore()
await models.waitInit()
await models.add({ id: 'own', type: 'openai', title: 'Own' })
await models.change('own', 'data.apiKey', goodKey)
await models.change('own', 'data.apiHost', chat.url)
// Models are named "own|echo" in the cases: the provider's id, then the model's. As only these
// three are added, "own|gone" ends with "model not found".
for (const id of ['echo', 'silent', 'empty']) await models.modelAdd('own', { id })

const folder = join(dataRoot, 'files')
mkdirSync(join(folder, 'inner'), { recursive: true })
const place = (name: string) => join(folder, name)

/**
 * The output fields come from the definition of the kind, so a type without a definition throws
 * here. Inputs are declared as text whatever their value is, objects and numbers included.
 */
function drawNode(type: string, data: object, inputs: Record<string, unknown> = {}) {
  const { outputFields } = builtinNodeDefinitions.find(one => one.type === type)!
  const inputFields = Object.entries(inputs).map(([name, value]) => ({ type: 'text' as const, name, value }))
  return draw({ node: { type, data, inputFields, outputFields } }, 'start node')
}

/** Answers what the node hands on; or why it has failed, with what it hands on nevertheless. */
async function run(type: string, data: object, inputs?: Record<string, unknown>) {
  const document = drawNode(type, data, inputs)
  await createWorkflowEngine(document).result()
  // The engine writes the state into the document it was given, so nothing has to be taken from
  // its result. The start node is at index 0, the node under test at 1.
  const { status, statusMsg, runOutputs } = document.nodes[1].properties
  return status === 'success' ? runOutputs : [statusMsg, runOutputs]
}

/**
 * The echo model answers with the prompt, so `Prompt` is at once the question and the reply that
 * the node has to parse.
 */
const asks = (format: string, Prompt: string, model = 'own|echo') => ['LLM', { model, format }, { Prompt }] as const
const calls = (selectedTool: string, args = {}, serverUrl = tools.url) =>
  ['McpToolsCall', { serverUrl, selectedTool }, args] as const

// A row holds the arguments of `run` and what it should answer: an object for the outputs of a
// success, a pair of message and outputs for a failure. A failed node may still hand something on:
// the broken JSON '{"a":' stays in `Text` while `Json` is empty. The tool servers differ in what
// reaches the tool: an empty `more` arrives as {} at `url` but is left out at `strictUrl`, where
// "2" also becomes 2 and "a" becomes ["a"].
test.each([
  [
    ['JsRunner', { code: 'function (input) { return { ...input, b: 2 } }' }, { Value: { a: 1 } }],
    { Value: { a: 1, b: 2 } },
  ],
  [
    ['JsRunner', { code: 'return (await 1) + input' }, { Value: 1 }],
    [/^执行错误: /, {}],
  ],
  [['JsRunner', { code: 'async function (input) { return input * 2 }' }, { Value: 2 }], { Value: 4 }],
  [
    ['JsRunner', { code: 'throw "no luck"' }, { Value: 1 }],
    ['执行错误: no luck', {}],
  ],
  [
    ['IfElse', { type: 'code', code: 'function () { throw "no luck" }' }],
    ['执行错误: no luck', {}],
  ],
  [
    ['JsRunner', { code: 'input.me = input; return input' }, { Value: {} }],
    [/^执行错误: .*circular/, {}],
  ],
  [
    ['JsRunner', { code: 'return { found: new Map([[1, 2]]) }' }, { Value: 1 }],
    ['执行错误: 返回的 Map 无法保存为 JSON', {}],
  ],
  [
    ['JsRunner', { code: 'return () => input' }, { Value: 1 }],
    ['执行错误: 返回的 function 无法保存为 JSON', {}],
  ],
  [['JsRunner', { code: 'return [{}, [], new Date(0), null]' }, { Value: 1 }], { Value: [{}, [], new Date(0), null] }],
  [
    ['JsRunner', { code: 'return 1' }, {}],
    ['输入数据为空', {}],
  ],
  [asks('text', 'Hello'), { Text: 'Hello', Json: {} }],
  [asks('json', '```json\n{"a":1}\n```'), { Text: '```json\n{"a":1}\n```', Json: { a: 1 } }],
  [asks('json', '{"a":'), ['解析返回数据失败:{"a":', { Text: '{"a":', Json: {} }]],
  [asks('json', 'Hello', 'own|empty'), { Text: '', Json: {} }],
  [asks('text', ''), ['Prompt不能为空', {}]],
  [asks('text', 'Hello', 'own|gone'), ['model not found', {}]],
  [asks('text', 'Hello', 'echo'), ['模型格式错误，应为 providerId|modelId', {}]],
  [calls('repeat', { text: 'a', times: 0, more: '' }), { Text: '{"text":"a","times":0,"more":{}}', Image: '' }],
  [
    calls('repeat', { text: '1', times: '2', more: '', parts: 'a' }, tools.strictUrl),
    { Text: '{"text":"1","times":2,"parts":["a"]}', Image: '' },
  ],
  [calls('repeat', { text: 'a', more: '' }, tools.statelessUrl), { Text: '{"text":"a"}', Image: '' }],
  // A blank comes along when an address is copied.
  [calls('draw', {}, ` ${tools.url}`), { Text: 'Here it is', Image: expect.stringMatching(/hub\/.*\.png$/) }],
  [calls('refuse'), ['执行错误: No ink', { Text: 'No ink', Image: '' }]],
  [calls('gone'), ['执行错误: Unknown tool: gone', {}]],
  [calls('repeat', {}, 'http://127.0.0.1:2'), [/^执行错误: connect ECONNREFUSED/, {}]],
  [calls('repeat', {}, '127.0.0.1:2/mcp'), [/^执行错误: “127.0.0.1:2\/mcp”不是完整的网址/, {}]],
  [['RandomValue', { values: ['${a.b}'] }], { Value: '${a.b}' }],
  [
    ['RandomValue', { values: [] }],
    ['字符串列表未配置或为空', {}],
  ],
  [['RegexExtract', { regex: '(\\d+)' }, { Value: 'order 123 and 456' }], { Value: '123' }],
  [['RegexExtract', { regex: '\\d+' }, { Value: '123' }], { Value: '' }],
  [
    ['RegexExtract', { regex: '^((?:\\w+\\s?)+)$' }, { Value: `${'a'.repeat(42)}!` }],
    ['正则表达式耗时过长，已停止', {}],
  ],
  [
    ['RegexExtract', { regex: '(' }, { Value: '123' }],
    [/^正则表达式错误: /, {}],
  ],
  [['FileList', {}, { Path: place('gone') }], { Files: [] }],
] as [Parameters<typeof run>, unknown][])('%o gives %o', async (node, given) => {
  const found = await run(...node)
  if (!Array.isArray(given)) return expect(found).toEqual(given)
  // `stringMatching` makes a pattern of a plain text too and finds it anywhere in the message, so
  // special characters in a new case count as such.
  expect(found).toEqual([expect.stringMatching(given[0]), given[1]])
})

test('a script cannot spoil the record of its run', async () => {
  const document = drawNode('JsRunner', { code: 'input.me = input; return input.a' }, { Value: { a: 1 } })
  await createWorkflowEngine(document).result()
  expect(document.nodes[1].properties).toMatchObject({ runInputs: { Value: { a: 1 } }, runOutputs: { Value: 1 } })
  // `toMatchObject` lets additional keys pass, so a `me` left in the recorded input would go
  // unnoticed above. The circle it forms would make `JSON.stringify` throw here.
  expect(() => JSON.stringify(document)).not.toThrow()
})

test('files are copied and moved to free names, or in place of a file, never of a folder', async () => {
  // An empty name stays empty, as `place('')` would be the folder itself and no longer stand for a
  // missing setting.
  const put = (type: string, From: string, To: string, overwrite?: boolean) =>
    run(type, { overwrite }, { From: From && place(From), To: To && place(To) })
  writeFileSync(place('a.mp4'), 'a')
  writeFileSync(place('x.tar.gz'), 'x')
  // The number goes before the last extension only, and counts on while names are taken:
  // x.tar_1.gz, then x.tar_2.gz.
  expect(await put('FileCopy', 'a.mp4', 'x.tar.gz')).toEqual({ Value: place('x.tar_1.gz') })
  expect(await put('FileCopy', 'a.mp4', 'x.tar.gz')).toEqual({ Value: place('x.tar_2.gz') })
  // Into a folder, where the second one of that name gets a number.
  expect(await put('FileCopy', 'x.tar_1.gz', 'inner/')).toEqual({ Value: place('inner/x.tar_1.gz') })
  // Without `overwrite` a folder is entered even if no slash ends its name. The copy made before
  // has taken x.tar_1.gz there, hence the second number.
  expect(await put('FileMove', 'x.tar_1.gz', 'inner')).toEqual({ Value: place('inner/x.tar_1_1.gz') })
  expect(await put('FileMove', 'x.tar_2.gz', 'x.tar.gz', true)).toEqual({ Value: place('x.tar.gz') })
  // Source and target are the same file here. It must outlast being put in its own place, since
  // the steps below still need it.
  for (const type of ['FileCopy', 'FileMove'])
    expect(await put(type, 'a.mp4', 'a.mp4', true)).toEqual({ Value: place('a.mp4') })
  // The file held "x" at first. The "a" came with x.tar_2.gz, a copy of a.mp4, and so proves that
  // the move has replaced it.
  expect(readFileSync(place('x.tar.gz'), 'utf8')).toBe('a')

  // With `overwrite` the bare name means the folder itself as the thing to replace, which is
  // refused.
  expect(await put('FileCopy', 'a.mp4', 'inner', true)).toEqual([`复制错误: ${place('inner')} 是文件夹`, {}])
  expect(await put('FileMove', 'gone', 'b')).toEqual([`移动错误: Rename.FileNotFound - ${place('gone')}`, {}])
  // `put` would make the target a full path, so this case calls `run` itself.
  expect(await run('FileMove', {}, { From: place('a.mp4'), To: 'b.mp4' })).toEqual(['目标文件需要完整路径', {}])
  // No such source exists, and its name reads like the error for a taken target. The copy must
  // fail with it, not take it for a clash of names.
  const taken = 'FileAlreadyExists.mp4'
  expect(await put('FileCopy', taken, 'b')).toEqual([expect.stringContaining(taken), {}])
  expect(await put('FileCopy', '', '')).toEqual(['源文件未配置', {}])
  const names = ['a.mp4', 'inner', 'x.tar.gz']
  // Compares the whole folder: the numbered copies have moved on, and the failed attempts have
  // left no "b" behind.
  expect(readdirSync(folder).sort()).toEqual(names)
  // Written only after the folder was compared, and expected to be absent from what FileList
  // finds.
  writeFileSync(place('.DS_Store'), '')
  const { Files } = (await run('FileList', {}, { Path: folder })) as { Files: string[] }
  expect(Files.sort()).toEqual(names.map(place))
  expect(await run('FileList', {}, { Path: place('a.mp4') })).toEqual([
    `列出文件错误: ${place('a.mp4')} 不是文件夹`,
    {},
  ])
})

// Each row is both the files to create and the order expected. Numbers count by value and case is
// ignored; a plain sort would put "Scene 10" before "scene 2" and "B" before "a".
test.each([
  ['Scene 1.mp4', 'scene 2.mp4', 'Scene 10.mp4', 'Scene 11.mp4'],
  ['a.mp4', 'a_1.mp4', 'a_2.mp4', 'a_10.mp4', 'B.mp4'],
])('the files of a folder come in the order in which people number them: %s, %s …', async (...names) => {
  const numbered = mkdtempSync(join(dataRoot, 'numbered-'))
  for (const name of names) writeFileSync(join(numbered, name), '')
  expect(await run('FileList', {}, { Path: numbered })).toEqual({ Files: names.map(name => join(numbered, name)) })
})

test.each([
  ['a script', 'JsRunner', { code: 'return new Promise(() => {})' }, { Value: 1 }],
  ['a model', 'LLM', { model: 'own|silent', format: 'text' }, { Prompt: 'Hello' }],
  ['a tool', 'McpToolsCall', { serverUrl: tools.url, selectedTool: 'sleep' }, {}],
])('a run that waits for %s which never answers ends when it is cancelled', async (_what, type, data, inputs) => {
  const document = drawNode(type, data, inputs)
  const engine = createWorkflowEngine(document, {
    // The start node is passed over by its id. The delay lets the node get as far as waiting, and
    // `cancel` is handed over without its engine, so it must not rely on `this`.
    onNodeStart: (_document, id) => void (id === 'node' && setTimeout(engine.cancel, 100)),
  })
  // A cancelled run still resolves its result. Were the node to hold it up, this would wait until
  // the test times out.
  expect(await engine.result()).toMatchObject({ success: false, errors: ['用户手动取消'] })
})
