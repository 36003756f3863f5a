/**
 * The command-line tool: does through the HTTP API of the running application what its documentation tells. Plain
 * JavaScript on Node's own modules, since it runs wherever the user is.
 */
import { readFileSync } from 'node:fs'
import { parse, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { ask, Interrupted } from './ask.mjs'
import { Complaint, say } from './complaint.mjs'

const usage = () =>
  say(
    `velmora <command> [options]

  version                                         the version of this tool
  serverList                                      the installed models
  serverInstall --path <folder>                   install a model from a folder
  serverRemove  --server <name>                   remove an installed model
  serverCall    --server <name> --function <function> --param <JSON>
                                                  call a function of a model
  serverSetting --server <name> --setting <JSON>  change the settings of a model
  serverLog     --server <name>                   the log of a model
  tools --name <tool> --param <JSON>              run a tool and wait for its result
  tools --taskId <id> --stage <stage> --param <JSON>
                                                  continue a task that waits

With --json the answer is printed as JSON.`,
    `velmora <命令> [选项]

  version                                         查看工具版本
  serverList                                      查看已安装模型列表
  serverInstall --path <文件夹>                   从本地文件夹安装模型
  serverRemove  --server <名称>                   移除已安装的模型
  serverCall    --server <名称> --function <功能> --param <JSON>
                                                  调用模型功能
  serverSetting --server <名称> --setting <JSON>  修改模型设置
  serverLog     --server <名称>                   查看模型日志
  tools --name <工具> --param <JSON>              运行工具并等待结果
  tools --taskId <任务ID> --stage <阶段> --param <JSON>
                                                  继续等待中的任务

加上 --json 则以 JSON 格式输出。`,
  )

function readJson(text, option) {
  try {
    const given = JSON.parse(text ?? '{}')
    if (typeof given !== 'object' || !given || Array.isArray(given)) throw new Error(text)
    return given
  } catch (error) {
    throw new Complaint(say(`--${option} is no JSON object: `, `--${option} 不是有效的 JSON 对象：`) + error.message)
  }
}

/** How the task has ended. It goes on whatever happens to the connection. */
async function endOf(taskId) {
  for (;;) {
    const answer = await ask('server/query', { taskId }).catch(complaint => {
      if (!(complaint instanceof Interrupted)) throw complaint
    })
    if (answer && answer.status !== 'pending') return answer
  }
}

/** Shows the end of a task. It ends with code 1 when the task has failed, with 2 when it waits for the user. */
async function finish(taskId, isJson) {
  const answer = await endOf(taskId)
  const { status, step, statusMsg, result } = answer
  const error = answer.error === 'TaskBizNotFound' ? say('There is no such tool.', '没有此工具。') : answer.error
  if (isJson) {
    print(answer)
    process.exitCode = { error: 1, pause: 2 }[status] ?? 0
  } else if (status === 'error') throw new Complaint(error)
  else if (status === 'pause') {
    console.log(statusMsg)
    console.log(`velmora tools --taskId ${taskId} --stage ${step} --param '{...}'`)
    process.exitCode = 2
  } else showMade(result.data.data)
}

const print = data => console.log(typeof data === 'string' ? data : JSON.stringify(data, null, 2))

/** The file that was asked for by its path, or texts as they were heard. With --json all that was made is told. */
function showMade({ url, percent: _, End: _end, records = [], ...more }) {
  records.forEach(({ text }) => print(text))
  const made = url ? [url] : Object.values(more)
  made.filter(Boolean).forEach(print)
}

/** What the short names of the documentation are to each tool; `file` is a video to those that are not named. */
const names = {
  SoundAsr: { file: 'audio' },
  VideoGen: { file: 'videoTemplateUrl', video: 'videoTemplateUrl', audio: 'soundCustomFile' },
  VideoGenFlow: { file: 'videoTemplateUrl', video: 'videoTemplateUrl' },
  SubtitleTts: { file: 'srt' },
  ImageToImage: { file: 'image' },
  ImageToVideo: { file: 'images' },
  AudioNormal: { file: 'file' },
  Ffmpeg: { file: 'input1', file2: 'input2' },
  MediaFormatConvert: { file: 'media' },
  VideoCompress: { file: 'file' },
  VideoMerge: { file: 'videos', file2: 'videos' },
}
const lists = ['images', 'videos']

/** Relative paths are those of the shell, not of the application. Addresses, and what was left empty, are no paths. */
const isFile = key =>
  /^(file\d?|input\d|videos?|audio|images?|media|subtitle|srt|videoTemplateUrl|soundCustomFile|prompt(Audio|Url))$/.test(key)
const isPath = value => !/^(https?:|data:|$)/i.test(value)
const absolute = value =>
  Array.isArray(value) ? value.map(absolute) : isPath(value) ? resolve(String(value)) : value
const withPaths = (given, isWanted = isFile) =>
  Object.fromEntries(Object.entries(given).map(([key, value]) => [key, isWanted(key) ? absolute(value) : value]))

function toModelConfig(name, given) {
  const config = {}
  for (const [key, value] of Object.entries(withPaths(given))) {
    const asked = { file: 'video', ...names[name] }[key] ?? key
    config[asked] = lists.includes(asked) ? [config[asked] ?? [], value].flat() : value
  }
  return config
}

/** The name of the first file, or the begin of the text. */
function titleOf(given) {
  const [file] = [given[Object.keys(given).find(key => isFile(key) && given[key])]].flat()
  return file ? parse(String(file)).name : [...String(given.text ?? given.prompt ?? '')].slice(0, 20).join('')
}

async function runTool({ name, taskId, stage, param, json }) {
  const given = readJson(param, 'param')
  if (taskId) {
    await ask('tools/continue', { taskId, stage, data: given })
    return finish(taskId, json)
  }
  if (!name) throw new Complaint(usage())
  // From a text to a person who speaks it, two models have to work.
  const biz = name === 'VideoGen' && given.text && !given.audio && !given.soundCustomFile ? 'VideoGenFlow' : name
  const task = await ask('tools/submit', { biz, title: titleOf(given), modelConfig: toModelConfig(biz, given) })
  return finish(task.taskId, json)
}

/** Which of the model's own parameters are files, only the model knows. */
async function withOwnPaths(server, name, { param, ...inputs }) {
  if (typeof param !== 'object' || !param) return { ...inputs, param }
  const { functions, general } = await ask('model/info', { server })
  const [models, wanted] = name === 'general' ? [general, inputs.generalName ?? name] : [functions, name]
  const fields = models.find(({ name }) => name === wanted)?.param ?? []
  const files = fields.filter(({ type }) => ['file', 'audio'].includes(type)).map(({ name }) => name)
  return { ...inputs, param: withPaths(param, key => files.includes(key)) }
}

const showModel = ({ id, title, functions }) => `${id}  ${title}  ${functions.map(({ name }) => name).join(', ')}`

const commands = {
  version: () => print(JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8')).version),
  async serverList({ json }) {
    const models = await ask('server/list')
    if (json) print(models)
    else if (models.length) models.map(showModel).forEach(print)
    else print(say('No models are installed.', '没有已安装的模型。'))
  },
  async serverInstall({ path = '.', json }) {
    const model = await ask('server/install', { path: resolve(path) })
    print(json ? model : say('Installed: ', '已安装：') + model.key)
  },
  async serverRemove({ server, json }) {
    const { removed } = await ask('server/remove', { server })
    if (!removed) throw new Complaint(say('No such model: ', '没有此模型：') + server)
    print(json ? { removed } : say('Removed: ', '已移除：') + server)
  },
  async serverCall({ server, function: name, param, json }) {
    const given = await withOwnPaths(server, name, withPaths(readJson(param, 'param')))
    const { taskId } = await ask('server/call', { server, function: name, param: given })
    await finish(taskId, json)
  },
  serverSetting: async ({ server, setting }) =>
    print(await ask('server/setting', { server, setting: readJson(setting, 'setting') })),
  async serverLog({ server, json }) {
    const log = await ask('server/log', { server })
    print(json ? log : log.content)
  },
  tools: runTool,
}

const text = { type: 'string' }
const options = {
  ...{ name: text, param: text, taskId: text, stage: text, server: text, function: text, setting: text, path: text },
  ...{ json: { type: 'boolean' }, help: { type: 'boolean', short: 'h' } },
}

try {
  const { values, positionals } = parseArgs({ options, allowPositionals: true })
  const [command] = positionals
  if (values.help || command === 'help') console.log(usage())
  else if (Object.hasOwn(commands, command ?? '')) await commands[command](values)
  else throw new Complaint(usage())
} catch (error) {
  const isOurs = error instanceof Complaint || error.code?.startsWith('ERR_PARSE_ARGS')
  console.error(isOurs ? error.message : error)
  process.exitCode = 1
}
