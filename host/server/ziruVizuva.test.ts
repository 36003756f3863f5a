import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { eventually } from '../../test/eventually'
import type { ServerInfo } from '../../contract/record'
import { mainTranslate } from '../lang'
import { heard, inRoot, logOf, logSize, packageInRepo, packageOf } from './fixture'
import { callFunction, forgetServer, getModule } from './registry'

const failed = mainTranslate('error.runFailedCheckLog')
const memory = mainTranslate('error.runtimeVramOverflow')

let ids = 0
/** The file that the server made, or why it failed. */
const speak = (server: ServerInfo, text = '', timeout?: number) =>
  callFunction(server, 'soundTts', { id: `SoundTts_${++ids}`, text, param: {} }, { timeout }).then(
    answer => (answer.data.type === 'success' ? answer.data.data.url : answer.data.type),
    error => String(error),
  )

test('the example package speaks Chinese and English', async () => {
  for (const text of ['你好世界', 'Hello "$world"']) {
    const facts = ['-v', 'error', '-show_entries', 'stream=codec_type:format=duration', '-of', 'csv=p=0']
    const file = await speak(packageInRepo('examples/espeak'), text)
    const [type, seconds] = String(execFileSync('ffprobe', [...facts, file])).split('\n')
    expect(type).toBe('audio')
    expect(+seconds).toBeGreaterThan(0.5)
  }
})

const halves = `
  const whole = 'so far: ' + marker({ url: 'split' })
  process.stdout.write(whole.slice(0, 40))
  setTimeout(() => process.stdout.write(whole.slice(40)), 100)`

test.each([
  ['crashes', 'process.exit(7)', failed, /^exit code 7\n$/],
  ['crashes with a reason', `report({ error: 'No voice' }); process.exitCode = 1`, 'No voice', /\]\nexit code 1\n$/],
  ['leaves an empty file', `writeFileSync('empty', ''); report({ url: process.cwd() + '/empty' })`, failed, /Velmora/],
  ['ends without a result', `console.log('done')`, failed, /done\nRead as the result of SoundTts_\d+: {}/],
  ['prints half a marker', `process.stdout.write(marker({ url: 'half' }).slice(0, -4))`, failed, /Velmora/],
  ['prints a marker in two pieces', halves, 'split', /so far/],
  [
    'breaks the lines of its marker',
    `console.log(marker({ url: 'long', more: 'x'.repeat(99) }).replace(/.{76}/g, '$&\\n'))`,
    'long',
    /./,
  ],
  ['does not close its first marker', `console.log(marker({ url: 'a' }).slice(0, -1)); report({ url: 'b' })`, 'b', /./],
  ['prints a broken marker first', `console.log(\`VelmoraRunResult[\${task.id}][x]\`); report({ url: 'b' })`, 'b', /./],
  ['says that the graphics memory is full', `console.error('CUDA out of memory'); process.exit(1)`, memory, /CUDA/],
  ['is killed', `process.kill(process.pid, 'SIGKILL')`, failed, /exit code/],
  [
    'asks something',
    `console.log('Agree?')\nfor await (const answer of process.stdin) report({ url: 'yes' })`,
    failed,
    /Agree\?\nRead as the result/,
  ],
  ['hangs', `console.log('wait'); setInterval(() => {}, 1000)`, failed, /wait\ntimeout/],
])('a program that %s is told apart, and the next call works', async (name, lines, outcome, log) => {
  const server = packageOf(name, `if (task.modelConfig.text === 'again') report({ url: 'fine' })\nelse {${lines}}`)
  expect(await speak(server, '', 2)).toBe(outcome)
  await eventually(() => expect(logOf(server)).toMatch(log))
  expect(await speak(server, 'again')).toBe('fine')
})

test('a program may print 100 MB, with and without line breaks, but not repeat its question for ever', async () => {
  const quiet = vi.spyOn(console, 'log').mockImplementation(() => {})
  const server = packageOf(
    'talkative',
    `const text = ('x'.repeat(99) + task.modelConfig.text).repeat(10_000)
    for (let left = 100; left; left--) await new Promise(done => process.stdout.write(text, done))
    report({ url: 'long' })`,
  )
  expect([await speak(server, '\n'), await speak(server, ' ')]).toEqual(['long', 'long'])
  // Nothing of it waits in memory.
  expect(logSize(server)).toBeGreaterThan(200_000_000)

  const question = `for (let i = 0; i < 50; i++) console.log('Agree? '.repeat(1_000_000))`
  expect(await speak(packageOf('asks', `${question}\nreport({ url: 'yes' })`))).toBe(failed)
  quiet.mockRestore()
})

test('every function gets its inputs and gives what it promises', async () => {
  const server = packageOf('functions', 'report({ url: 1, records: [], text: 3, sent: JSON.stringify(task) })', {
    general: [{ name: 'describe', result: [{ name: 'text' }, { name: 'picture' }] }],
  })
  const inputs = { text: 't', prompt: 'p', promptAudio: 'pa', promptText: 'pt', image: 'i', video: 'v', audio: 'a' }
  const cases = {
    soundTts: '"type":"soundTts","param":{"x":1},"text":"t"',
    soundClone: '"type":"soundClone","param":{"x":1},"text":"t","promptAudio":"pa","promptText":"pt"',
    videoGen: '"type":"videoGen","param":{"x":1},"video":"v","audio":"a"',
    asr: '"type":"asr","audio":"a","param":{"x":1}',
    textToImage: '"type":"textToImage","prompt":"p","param":{"x":1}',
    imageToImage: '"type":"imageToImage","image":"i","prompt":"p","param":{"x":1}',
    textToVideo: '"type":"textToVideo","prompt":"p","param":{"x":1}',
    imageToVideo: '"type":"imageToVideo","images":[],"prompt":"p","param":{"x":1}',
    general: '"type":"describe","param":{"x":1}',
  }
  for (const [name, modelConfig] of Object.entries(cases)) {
    const data = { ...inputs, id: name, funcName: 'describe', param: { x: 1 } }
    const answer = await callFunction({ ...server, setting: { gpu: '0' } }, name, data)
    const sent = `{"id":"${name}","mode":"local","modelConfig":{${modelConfig}},"setting":{"gpu":"0"}}`
    const all = { url: 1, records: [], text: 3, sent }
    const promised = name === 'general' ? all : name === 'asr' ? { records: [] } : { url: 1 }
    expect(answer.data.data).toEqual(promised)
    expect(heard.slice(-2)).toEqual([
      { channel: 'functions', type: 'taskRunning', data: { id: name } },
      { channel: 'functions', type: 'taskResult', data: { id: name, result: all } },
    ])
  }
})

test.each([
  [{ picture: 1 }, { picture: 1 }],
  [{ End: true }, failed],
  [{ text: 1, msg: 'Too dark' }, 'Too dark'],
])('a general model that reports %j gives %j', async (found, outcome) => {
  const server = packageOf(`general${++ids}`, `report(${JSON.stringify(found)})`, {
    general: [{ name: 'describe', result: [{ name: 'text' }, { name: 'picture' }] }],
  })
  const call = callFunction(server, 'general', { id: 'GeneralModel_1', funcName: 'describe', param: {} })
  const answer = await call.then(({ data }) => data.data, String)
  expect(answer).toEqual(outcome)
})

test('a program that stays loaded ends when its package changes, and with its server, but not in the middle of a task', async () => {
  vi.stubEnv('PYTHONUNBUFFERED', undefined)
  const server = packageOf(
    'loaded',
    `report({ url: process.pid + ' ' + process.env.PYTHONUNBUFFERED, End: task.modelConfig.text === 'short' })
    while (!existsSync('end')) await new Promise(done => setTimeout(done, 10))
    report({ End: true })
    setInterval(() => {}, 1000)`,
  )
  const isRunning = (answer: string) => {
    try {
      return process.kill(parseInt(answer), 0)
    } catch {
      return false
    }
  }

  const idle = await speak(server, 'short')
  // Python holds back what it prints unless it is told not to.
  expect(idle).toMatch(/^\d+ 1$/)
  const config = join(server.localPath, 'config.json')
  writeFileSync(config, `${readFileSync(config, 'utf8')}\n`)
  const renewed = await speak(server, 'short')
  await forgetServer(server)
  expect([idle, renewed].map(isRunning)).toEqual([false, false])

  const working = speak(server, 'long')
  const { url } = await eventually(() => {
    expect([idle, renewed]).not.toContain(heard.at(-1)!.data.result.url)
    return heard.at(-1)!.data.result
  })
  await forgetServer(server)
  expect(isRunning(url)).toBe(true)
  writeFileSync(inRoot('loaded/end'), '')
  expect(await working).toBe(url)
  await eventually(() => expect(isRunning(url)).toBe(false))
  vi.unstubAllEnvs()
})

test('what the caller leaves out has the value that the form begins with', async () => {
  const server = packageOf('defaults', 'report({ url: JSON.stringify([task.modelConfig.param, task.setting]) })')
  const fields = [{ name: 'a', defaultValue: 1 }, { name: 'b', defaultValue: 2 }, { name: 'c' }]
  const file = join(server.localPath, 'config.json')
  const config = JSON.parse(readFileSync(file, 'utf8'))
  Object.assign(config.ziruVizuva, { functions: { soundTts: { param: fields } } })
  writeFileSync(file, JSON.stringify(config))
  expect(await speak({ ...server, setting: { b: 0 }, config: { settings: fields } })).toBe(
    '[{"a":1,"b":2},{"a":1,"b":0}]',
  )
})

test('while a call runs others are told to come back, and it reports to its own caller', async () => {
  const server = packageOf(
    'busy',
    `console.log('begun')
    while (!existsSync('end')) await new Promise(done => setTimeout(done, 10))
    report({ url: 'first' })`,
  )
  const first = speak({ ...server, eventChannelName: 'own', logFile: 'logs/own.log' })
  expect(await speak(server)).toBe('retry')
  writeFileSync(inRoot('busy/end'), '')
  expect(await first).toBe('first')
  expect(heard.filter(({ channel }) => channel === 'own').map(({ type }) => type)).toEqual([
    'taskRunning',
    'taskResult',
  ])
  await eventually(() => expect(logOf({ ...server, logFile: 'logs/own.log' })).toMatch(/begun[^]*Velmora/))
})

test('a cancelled call ends its program', async () => {
  const server = packageOf('long', `report({ pid: process.pid }); setInterval(() => {}, 1000)`)
  const call = speak(server)
  const pid = await eventually(() => heard.findLast(({ channel }) => channel === 'long')!.data.result.pid)
  const module = await getModule(server)
  expect(module.ping!()).toBe(true)
  await module.cancel!()
  expect(await call).toBe(failed)
  expect(() => process.kill(pid, 0)).toThrow()
  expect(module.ping!()).toBe(false)
})

test('a program that works on after its task is waited for; what others left in the queue comes last', async () => {
  const server = packageOf(
    'lingering',
    `const { text } = task.modelConfig
    console.log('begin', task.id, text)
    report({ url: text, End: true })
    if (text === 'stay') while (!existsSync('leave')) await new Promise(done => setTimeout(done, 10))
    console.log('end', task.id, text)`,
  )
  const queue = join(server.localPath, 'velmora-queue')
  mkdirSync(queue)
  const left = { id: 'left', modelConfig: { text: 'over' } }
  writeFileSync(join(queue, '1.queue.json'), JSON.stringify(left))

  expect(await speak(server, 'stay')).toBe('stay')
  const next = speak(server, 'next')
  await eventually(() => expect(logOf(server)).toMatch(/Another task is running, queued at \d+\.queue\.json\n$/))
  expect(readdirSync(queue)).toHaveLength(2)
  writeFileSync(join(inRoot('lingering'), 'leave'), '')
  expect(await next).toBe('next')
  await eventually(() => expect(logOf(server)).toContain('end left over'))
  const steps = logOf(server).match(/(begin|end) \S+ (stay|next|over)/g)!
  expect(steps.map(step => step.replace(/ \S+ /, ' '))).toEqual(
    ['stay', 'next', 'over'].flatMap(text => [`begin ${text}`, `end ${text}`]),
  )
  expect(readdirSync(queue)).toEqual([])
})

test('a program that works on may take the next task out of the queue itself', async () => {
  const server = packageOf(
    'watching',
    `report({ url: 'own', End: true })
    const queue = 'velmora-queue/'
    const waiting = () => existsSync(queue) && readdirSync(queue).find(name => name.endsWith('.queue.json'))
    while (!waiting()) await new Promise(done => setTimeout(done, 10))
    const file = queue + waiting()
    task.id = JSON.parse(readFileSync(file)).id
    rmSync(file)
    report({ url: 'taken' })`,
  )
  expect(await speak(server)).toBe('own')
  expect(await speak({ ...server, eventChannelName: 'second' })).toBe('taken')
  expect(heard.at(-1)).toMatchObject({ channel: 'second', data: { result: { url: 'taken' } } })
})
