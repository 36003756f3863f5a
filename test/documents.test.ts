/** Does what the documents tell outside programs to do, word by word. */
import { execFile, spawnSync } from 'node:child_process'
import { cpSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { cliDocEn, cliDocZh, httpApiDocEn, httpApiDocZh } from '../contract/documents'
import { startApplication, type Application } from './application'
import { describeMedia, openClips } from './clips'

const { clip, folder, remove } = openClips()
let application: Application

/** The model that the documents name. */
const model = join(folder, 'model')

beforeAll(async () => {
  application = await startApplication()
  cpSync('examples/espeak', model, { recursive: true })
  const config = JSON.parse(readFileSync(join(model, 'config.json'), 'utf8'))
  writeFileSync(join(model, 'config.json'), JSON.stringify({ ...config, name: 'velmora-server-tts' }))
  await application.post('server/install', { path: model })
})
afterAll(async () => {
  await application?.stop()
  remove()
})

interface Entry {
  path: string
  /** The names in the table of what the route takes. */
  fields: string[]
  request?: string
  response?: string
}

/** The routes of an API document, with their examples. */
const entriesOf = (document: string): Entry[] =>
  [...document.matchAll(/^#### POST \/api\/(\S+)\n(.*?)(?=^#{2,4} )/gms)].map(([, path, text]) => {
    const examples = [...text.matchAll(/```json\n(.*?)```/gs)].map(([, json]) => json)
    const [table = ''] = /(^\|.*\n)+/m.exec(text) ?? []
    return {
      path,
      fields: [...table.matchAll(/^\| `(\w+)`/gm)].map(([, name]) => name),
      request: examples.find(json => !('code' in JSON.parse(json))),
      response: examples.findLast(json => 'code' in JSON.parse(json)),
    }
  })

/** What the example has and the answer lacks. */
function missing(example: any, answer: any, place = ''): string[] {
  if (typeof example !== 'object' || !example) return []
  if (typeof answer !== 'object' || !answer) return [place]
  return Object.keys(example).flatMap(key =>
    Array.isArray(answer) && !answer.length
      ? []
      : key in answer
        ? missing(example[key], answer[key], `${place}.${key}`)
        : [`${place}.${key}`],
  )
}

test.each(Object.entries({ httpApiDocEn, httpApiDocZh }))('every route answers as %s says', async (_name, document) => {
  const { port, token } = JSON.parse(readFileSync(join(application.userData, 'cli-auth.json'), 'utf8'))
  const upload = await promisify(execFile)('curl', [
    ...['-s', '-H', `Authorization: Bearer ${token}`, '-F', `file=@${clip('plain.mp4')}`],
    `http://127.0.0.1:${port}/api/upload`,
  ])
  const known: Record<string, any> = {
    server: 'velmora-server-tts',
    path: model,
    setting: { volume: 90 },
    fileBase64: 'data:text/plain;base64,aGk=',
    video: JSON.parse(upload.stdout).data.path,
  }
  const fill = (text: string) =>
    JSON.parse(
      text
        .replaceAll('/path/to/video.mp4', known.video)
        .replaceAll('"123"', `"${known.taskId}"`)
        .replaceAll('"45"', `"${known.workflowLogId}"`),
    )
  const end = () => application.post('server/query', { taskId: known.taskId })
  const afterwards: Record<string, () => Promise<unknown>> = {
    'server/remove': () => application.post('server/install', { path: model }),
    'tools/submit': async () => {
      expect((await end()).step).toBe('Config')
      const inSeconds = { taskId: known.taskId, stage: 'Config', data: { times: [{ start: 0, end: 1 }] } }
      expect(await application.post('tools/continue', inSeconds)).toBeUndefined()
      expect((await end()).step).toBe('Config')
    },
    'tools/continue': async () => {
      expect(describeMedia((await end()).result.data.data.url)).toBe('h264 320x180 + aac, 1 s')
    },
    'workflow/query': async () => {
      const [, faster, spoken] = known.logData.nodes.map(({ properties }: any) => properties.runOutputs)
      expect(describeMedia(faster.Video)).toBe('h264 320x180 + aac, 1 s')
      expect(describeMedia(spoken.Audio)).toMatch(/^pcm|^mp3/)
    },
  }

  for (const { path, fields, request, response } of entriesOf(document)) {
    const body = request ? fill(request) : Object.fromEntries(fields.map(name => [name, known[name]]))
    const headers = { 'api-token': token, 'Content-Type': 'application/json' }
    const url = `http://127.0.0.1:${port}/api/${path}`
    const answer = await (await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) })).json()
    Object.assign(known, answer.data)
    const refusal = expect.stringMatching(/^Server is not a ComfyUI model|^Workflow not found: /)
    expect([path, answer.msg]).toEqual([path, answer.code ? refusal : undefined])
    if (response) expect([path, missing(JSON.parse(response), answer)]).toEqual([path, []])
    await afterwards[path]?.()
  }
  for (const [, command] of document.matchAll(/```bash\n(curl .*?)```/gs)) {
    const filled = command
      .replace(/<[^>]*token>/i, token)
      .replace(/127.0.0.1:<[^>]+>/, `127.0.0.1:${port}`)
      .replace('/path/to/audio.mp3', clip('song.mp3'))
      .replace('"123"', `"${known.taskId}"`)
    const { stdout } = await promisify(execFile)('bash', ['-c', filled])
    expect([command, JSON.parse(stdout)]).toEqual([command, { code: 0, data: expect.anything() }])
  }
})

test('every command does what the document says, and its end tells how it went', async () => {
  const page = await application.page('index')
  const picture = { url: clip('blue.png') }
  const film = { url: clip('plain.mp4') }
  const records = [{ start: 0, end: 1000, text: '你好' }]
  const sound = { url: clip('sound.flac') }
  const made = { soundTts: sound, asr: { records }, videoGen: film, textToImage: picture, imageToImage: picture }
  await application.post('server/remove', { server: 'velmora-server-tts' })
  await application.post('server/install', { path: resolve('test/packages/nine') })
  await application.post('server/setting', { server: 'nine', setting: made })
  const template = "INSERT INTO data_video_template (name, video, info) VALUES ('Ann', ?, '{}')"
  await page.evaluate(([sql, path]) => $mapi.db.insert(sql, [path]), [template, clip('plain.mp4')])
  const modelConfig = { video: clip('plain.mp4') }
  const { taskId } = await application.post('tools/submit', { biz: 'VideoKeepPart', modelConfig })
  await application.post('server/query', { taskId })

  const cut = await application.post('tools/submit', { biz: 'VideoQuickCut', modelConfig })
  const { step, data } = await application.post('server/query', cut)
  expect(data.records).toContainEqual({ ...records[0], include: true })
  const twice = [1, 2].map(() => application.post('tools/continue', { ...cut, stage: step, data }))
  expect(await Promise.all(twice)).toEqual(expect.arrayContaining([cut, undefined]))

  const commandsOf = (document: string) => [...document.matchAll(/^velmora .*/gm)].map(([command]) => command)
  const withoutTexts = (command: string) => command.replace(/("text"|"prompt"):"[^"]*"/, '$1')
  expect(commandsOf(cliDocEn).map(withoutTexts)).toEqual(commandsOf(cliDocZh).map(withoutTexts))

  const files = {
    'video2?.mp4': 'plain.mp4',
    'audio.mp3': 'song.mp3',
    'image.png': 'blue.png',
    'subtitle.srt': 'words.srt',
  }
  const env = { ...application.env, PATH: `${resolve('resources/bin')}:${process.env.PATH}` }
  const run = async (command: string) => {
    let filled = command.replace('--taskId 123', `--taskId ${taskId}`)
    for (const [name, file] of Object.entries(files))
      filled = filled.replace(new RegExp(`/path/to/${name}`, 'g'), basename(clip(file)))
    const option = { env, cwd: folder }
    const { stdout, code = 0 } = await promisify(execFile)('bash', ['-c', filled], option).catch(error => error)
    const asks = /KeepPart|SpeedPart|QuickCut|SoundReplace|Mark|Zoom/.test(command)
    expect([command, code, stdout]).toEqual([command, asks ? 2 : 0, expect.stringMatching(/\S/)])
    const isFile = command.includes('--name') && !asks && !command.includes('SoundAsr')
    if (isFile) expect([command, existsSync(stdout.trim())]).toEqual([command, true])
  }
  const newest = async () => {
    const sql = 'SELECT title, modelConfig FROM data_task ORDER BY id DESC LIMIT 1'
    const [{ title, modelConfig }] = await page.evaluate(sql => $mapi.db.select(sql), sql)
    return { title, modelConfig: JSON.parse(modelConfig) }
  }
  await Promise.all(commandsOf(cliDocZh).map(run))
  // Over HTTP the tool has other names for the same.
  const [, example] = /^\| `VideoGen` .*`({.*})`/m.exec(httpApiDocEn)!
  await run(`velmora tools --name VideoGen --param '${example}'`)
  expect((await newest()).title).toBe('plain')

  const call = (name: string, param: object) =>
    spawnSync('velmora', ['serverCall', '--server', 'nine', '--function', name, '--param', JSON.stringify(param)], {
      env,
      cwd: folder,
      encoding: 'utf8',
    })
  expect(call('asr', { audio: 'song.mp3' }).stdout).toBe('你好\n')
  expect((await newest()).modelConfig).toEqual({ audio: clip('song.mp3') })
  const web = 'https://site.invalid/a.png'
  call('imageToVideo', { images: [web, 'blue.png'], prompt: '' })
  expect((await newest()).modelConfig).toMatchObject({ images: [web, clip('blue.png')] })
  // Only the model knows which of its own parameters are files.
  call('general', { generalName: 'describe', param: { scene: 'blue.png', image: 'none' } })
  expect((await newest()).modelConfig.param).toMatchObject({ scene: clip('blue.png'), image: 'none' })
})
