/**
 * `npm run bench` prints how fast things are on this machine, one line a figure; `npm run bench copy model` only those.
 * For a new figure add a function to `benches` that measures and prints.
 */
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { load } from './load.mjs'
import { prepare, root } from './prepare.mjs'
import { virtualScreen } from './screen.mjs'

await prepare({ build: true, tests: true })
const { startApplication, until } = await load('test/application.ts')
const { browserProgram } = await load('shell/browser.ts')
const folder = mkdtempSync(join(tmpdir(), 'velmora-bench-'))

const benches = {
  async start() {
    let splash = Infinity
    const { main, bare } = await best({
      async main() {
        const application = await startApplication()
        splash = Math.min(splash, (await drawn(await application.page('splash'))) - application.started)
        const main = (await drawn(await application.page('index'))) - application.started
        await application.stop()
        return main
      },
      bare: startBrowser,
    })
    print('Start to splash drawn', splash, { 'bare browser window': bare })
    print('Start to main page drawn', main, { 'bare browser window': bare })
  },

  async settings() {
    const read = async () => {
      for (let i = 0; i < 1000; i++) await $mapi.config.get('lang')
    }
    print('1,000 settings read by a page', await inPage(read))
  },

  async tasks() {
    const finished = { step: 'End', Prepare: { status: 'success', commands: Array(100).fill('-i in.mp4') } }
    const insert = jobResult =>
      $mapi.db.insert(
        `WITH RECURSIVE count (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM count WHERE n < 10000)
        INSERT INTO data_task (biz, title, status, jobResult) SELECT 'Ffmpeg', 'Task ' || n, 'success', ? FROM count`,
        [jobResult],
      )
    const open = async () => {
      await __test.navigateTo('/tool?tab=Ffmpeg')
      while (!document.querySelector('[data-task]')) await new Promise(requestAnimationFrame)
    }
    await inPage(insert, JSON.stringify(finished))
    print('Page of 10,000 finished tasks opened first', await inPage(open))
    const leave = () => inPage(() => __test.navigateTo('/'))
    const { again } = await best({ again: async () => (await leave(), inPage(open)) })
    print('The same opened again', again)
    await leave()
  },

  async idle() {
    const { host } = await application()
    await pause(20_000) // what a start leaves to clear away is done by then
    const before = processorTime(host.pid)
    await pause(10_000)
    print('Processor time in 10 s of idling', processorTime(host.pid) - before)
  },

  async copy() {
    const files = [join(folder, 'source'), join(folder, 'target')]
    for (let i = 0; i < 10; i++) writeFileSync(files[0], Buffer.alloc(1e8, i), { flag: 'a' })
    const anew = way => () => {
      rmSync(files[1], { force: true })
      spawnSync('sync', ['-f', folder]) // so that the disk is not busy with the last copy
      return way()
    }
    const { page, cp } = await best({
      page: anew(() => inPage(files => $mapi.file.copy(...files), files)),
      cp: anew(() => timed(() => spawnSync('cp', files))),
    })
    print('1 GB copied by a page', page, { cp })
  },

  async database() {
    const insert = async () => {
      const sql = 'INSERT INTO data_storage (biz, title, content) VALUES (?, ?, ?)'
      for (let i = 0; i < 10_000; i++) await $mapi.db.insert(sql, ['Bench', `Row ${i}`, '{"url":"/hub/a.wav"}'])
    }
    print('10,000 rows inserted by a page', await inPage(insert))
    print('10,000 rows listed', await inPage(() => $mapi.db.select('SELECT * FROM data_storage')))
  },

  async tools() {
    const ffmpeg = command => spawnSync('ffmpeg', ['-v', 'error', '-y', ...command], { cwd: folder, stdio: 'inherit' })
    const [film, sound] = ['film.mp4', 'sound.flac']
    const picture = 'testsrc2=s=1280x720:r=25:d=30,noise=alls=12:allf=t,format=yuv420p'
    ffmpeg(['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=d=30', '-ac', '2', '-preset', 'veryfast', film])
    ffmpeg(['-f', 'lavfi', '-i', 'sine=d=120', '-ac', '2', sound])
    const even =
      'loudnorm=I=-18:LRA=11:TP=-3,compand=attacks=0.3:decays=1:soft-knee=12:' +
      'points=-80/-80|-60/-50|-30/-20|-10/-8|0/-2,highpass=f=80,lowpass=f=16000,alimiter=limit=0.8'
    const playable = `-c:v libx264 -preset ultrafast -crf 8 -maxrate 50M -bufsize 50M -8x8dct 1 -c:a aac -b:a 320k made.mp4`
    const [image, subtitle] = ['ground.png', 'words.srt'].map(name => join(folder, name))
    ffmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080', '-frames:v', '1', image])
    writeFileSync(subtitle, '1\n00:00:00,000 --> 00:00:20,000\nWords')
    const steady = 'fps=30:round=up,tpad=stop_mode=clone:stop=-1'
    const video = `[0:v]${steady}`
    const over = 'scale=out_color_matrix=bt709,format=yuva420p'
    const compose = graph =>
      `-i ${film} -i ${image} -filter_complex ${graph}=format=yuv420,trim=end_frame=901[o] -map [o] -map 0:a -c:a aac ` +
      '-c:v libx264 -preset veryfast -profile:v baseline -b:v 5M -g 90 -sc_threshold 0 -pix_fmt yuv420p made.mp4'
    const subtitled = `${video}[v];[1]crop=1280:120,${over}[p];[v][p]overlay`
    const framed = `color=black:1920x1080:30[c];${video},scale=1728:972[v];[c][v]overlay[b];[1]${over}[p];[b][p]overlay`
    const keyed =
      `${video},format=rgba,colorkey=0x00ff00:0.3:0.1,${over}[k];` +
      `[1]scale=1280:720:out_color_matrix=bt709,format=yuv420p,${steady}[b];[b][k]overlay`
    const tools = [
      ['VideoSubtitle', { video: film, subtitle }, compose(subtitled)],
      ['VideoBackground', { video: film, image }, compose(framed)],
      ['VideoBackgroundReplace', { video: film, image }, compose(keyed)],
      ['VideoSpeed', { video: film, speed: 2 }, `-i ${film} -vf setpts=PTS/2,fps=25 -af atempo=2 ${playable}`],
      ['VideoSizeConvert', { video: film }, `-i ${film} -vf scale=1920:1080 ${playable}`],
      ['VideoCompress', { file: film, resolution: '1280x720' }, `-i ${film} -crf 35 made.mp4`],
      [
        'VideoMergeAudio',
        { video: film, audio: sound },
        `-i ${film} -i ${sound} -lavfi [1]volume=0.5[m];[0:a][m]amix=duration=first:normalize=0 -c:v copy -b:a 320k made.mp4`,
      ],
      ['AudioNormal', { file: sound }, `-i ${sound} -af ${even} -ar 48000 -q:a 0 made.mp3`],
      ['MediaFormatConvert', { media: film }, `-i ${film} -c:v libx264 -b:v 2000k -c:a aac -b:a 128k made.mp4`],
      [
        'Ffmpeg',
        { input1: film, commands: '-i {input1} -crf 30 {output1:mp4}'.split(' ') },
        `-i ${film} -crf 30 made.mp4`,
      ],
    ]
    const open = async tool => {
      while (!globalThis.__test) await new Promise(requestAnimationFrame)
      await __test.navigateTo(`/tool?tab=${tool}`)
      while (!__test.listActions().includes(`${tool}.submit`)) await new Promise(requestAnimationFrame)
    }
    const submit = async ([tool, given]) => {
      const id = await __test.callAction(`${tool}.submit`, given)
      while ((await __test.getTask(id)).status !== 'success') await new Promise(go => setTimeout(go, 50))
    }
    const path = given => ([film, sound].includes(given) ? join(folder, given) : given)
    /** What is known of the files from the last round no longer counts. */
    const touch = () => [film, sound].forEach(name => utimesSync(join(folder, name), new Date(), new Date()))
    for (const [name, ask, command] of tools) {
      await inPage(open, name)
      const given = JSON.parse(JSON.stringify(ask), (_, value) => path(value))
      const { tool, hand } = await best({
        tool: () => (touch(), inPage(submit, [name, given])),
        hand: () => timed(() => ffmpeg(command.split(' '))),
      })
      print(`${name}, ${name === 'AudioNormal' ? '2 min of sound' : '30 s in 720p'}`, tool, { 'ffmpeg by hand': hand })
    }
  },

  async cut() {
    const [short, film, made] = ['short.mp4', 'long.mp4', 'made.mp4'].map(name => join(folder, name))
    const ffmpeg = (...command) => spawnSync('ffmpeg', ['-v', 'error', '-y', ...command], { stdio: 'inherit' })
    const picture = 'testsrc2=s=1920x1080:r=30:d=20,noise=alls=12:allf=t,format=yuv420p'
    ffmpeg('-f', 'lavfi', '-i', picture, '-preset', 'veryfast', '-b:v', '12M', '-g', '30', short)
    ffmpeg('-stream_loop', '29', '-i', short, '-f', 'lavfi', '-i', 'sine=d=600', '-c:v', 'copy', film)
    const cut = async ([tool, video]) => {
      await __test.navigateTo(`/tool?tab=${tool}`)
      while (!__test.listActions().includes(`${tool}.submit`)) await new Promise(requestAnimationFrame)
      const taskId = await __test.callAction(`${tool}.submit`, { video })
      const reach = async wanted => {
        while ((await __test.getTask(taskId)).status !== wanted) await new Promise(go => setTimeout(go, 50))
      }
      await reach('pause')
      const marked = { startMs: 300_400, endMs: 310_400, x: 400, y: 300, width: 500, height: 300 }
      await __test.callAction(`${tool}.confirm`, { taskId, times: [marked] })
      await reach('success')
    }
    const merge = async videos => {
      await __test.navigateTo('/tool?tab=VideoMerge')
      while (!__test.listActions().includes('VideoMerge.submit')) await new Promise(requestAnimationFrame)
      const taskId = await __test.callAction('VideoMerge.submit', { videos })
      while ((await __test.getTask(taskId)).status !== 'success') await new Promise(go => setTimeout(go, 50))
    }
    const { part, mark, merged, copy } = await best({
      part: () => inPage(cut, ['VideoKeepPart', film]),
      mark: () => inPage(cut, ['VideoMark', film]),
      merged: () => inPage(merge, [film, film]),
      copy: () => timed(() => ffmpeg('-i', film, '-c', 'copy', made)),
    })
    print('VideoKeepPart, 10 s out of 10 min in 1080p', part, { 'plain copy': copy })
    print('VideoMark, 10 s of 10 min in 1080p', mark, { 'plain copy': copy })
    print('VideoMerge, 10 min in 1080p twice', merged, { 'plain copy of one': copy })
  },

  async workflow() {
    const { createWorkflowEngine } = await load('app/workflow/engine.ts')
    const { draw, variables } = await load('app/workflow/fixture.ts')
    const names = Array.from({ length: 200 }, (_, i) => `node${i}`)
    const nodes = names.map((name, i) => [name, variables({ [name]: `\${${names[i - 1] ?? 'start.n'}}+` })])
    const drawn = () => draw(Object.fromEntries(nodes), ['start', ...names].join(' '))
    const { run } = await best({ run: () => timed(createWorkflowEngine(drawn()).result) })
    print('Workflow of 200 nodes that only set a value', run)

    const open = async data => {
      await __test.callAction('Workflow.loadData', { data })
      while (!document.querySelector('[data-node=node199]')) await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
    }
    /** Zooms out and in again with the wheel, for three seconds. */
    const zoom = async () => {
      const canvas = document.querySelector('.canvas')
      let pictures = 0
      for (const begin = performance.now(); performance.now() - begin < 3000; pictures++) {
        const wheel = { deltaY: pictures % 120 < 60 ? 20 : -20, clientX: 600, clientY: 400, bubbles: true }
        canvas.dispatchEvent(new WheelEvent('wheel', wheel))
        await new Promise(requestAnimationFrame)
      }
      return pictures / 3
    }
    const page = await (await application()).page('index')
    await page.waitForFunction(() => globalThis.__test)
    await page.evaluate(() => __test.navigateTo('/workflow/edit/new'))
    await page.waitForFunction(() => __test.listActions().includes('Workflow.loadData'))
    print('The same shown in its editor', await inPage(open, drawn()))
    printRate('Pictures a second while it is zoomed', await page.evaluate(zoom))
  },

  async editor() {
    const ffmpeg = (...args) => spawnSync('ffmpeg', ['-v', 'error', '-y', ...args], { cwd: folder })
    const picture = 'testsrc2=s=1920x1080:r=25:d=60,noise=alls=4:allf=t'
    ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=d=60', '-crf', '32', '-pix_fmt', 'yuv420p', 'a.mp4')
    writeFileSync(join(folder, 'hour.txt'), "file 'a.mp4'\n".repeat(60))
    ffmpeg('-f', 'concat', '-i', 'hour.txt', '-c', 'copy', '-movflags', '+faststart', 'hour.mp4')
    const ask = async video => {
      await __test.navigateTo('/tool?tab=VideoKeepPart')
      while (!__test.listActions().includes('VideoKeepPart.submit')) await new Promise(requestAnimationFrame)
      await __test.callAction('VideoKeepPart.submit', { video })
      while (!document.querySelector('[data-task] .step-view button')) await new Promise(requestAnimationFrame)
    }
    const open = async () => {
      document.querySelector('[data-task] .step-view button').click()
      const done = '.selector-dialog footer .el-button--primary:not(:disabled)'
      while (!document.querySelector(done)) await new Promise(requestAnimationFrame)
    }
    /** Drags the play head for three seconds, two seconds of film in each, and counts the pictures. */
    const scrub = async () => {
      const point = (type, target, clientX) => target.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true }))
      const screen = document.querySelector('.player canvas').getContext('2d')
      let pictures = 0
      screen.drawImage = (...args) => {
        pictures++
        CanvasRenderingContext2D.prototype.drawImage.apply(screen, args)
      }
      const begin = performance.now()
      point('pointerdown', document.querySelector('.play-point'), 0)
      for (let time = 0; time < 3000; time = performance.now() - begin) {
        point('pointermove', document, time * 0.16)
        await new Promise(requestAnimationFrame)
      }
      point('pointerup', document, 480)
      return pictures / 3
    }

    await inPage(ask, join(folder, 'hour.mp4'))
    print('Editor opened on an hour of 1080p', await inPage(open))
    const pictures = await (await (await application()).page('index')).evaluate(scrub)
    printRate('Pictures a second while the play head moves', pictures)
  },

  async model() {
    const localPath = join(root, 'test/packages/nine')
    const setting = { soundTts: { url: '/a.wav' } }
    const more = { name: 'nine', version: '1', type: 'localDir', logFile: 'logs/nine.log', eventChannelName: 'bench' }
    const task = join(folder, 'task.json')
    writeFileSync(task, JSON.stringify({ id: '1', modelConfig: { type: 'soundTts' }, setting }))
    const env = { ...process.env, VELMORA_SERVER_PLACEHOLDER_CONFIG: task }
    const call = server => $mapi.server.callFunction(server, 'soundTts', { id: '1', text: 'a', param: {} })
    const { page, hand } = await best({
      page: () => inPage(call, { localPath, setting, config: {}, ...more }),
      hand: () => timed(() => spawnSync('node answer.mjs', { cwd: localPath, env, shell: true })),
    })
    print('Call of a model whose program does nothing', page, { 'program by hand': hand })
  },
}

/** In milliseconds. */
function print(name, time, beside = {}) {
  const shown = time => `${Math.round(time).toLocaleString('en')} ms`
  const others = Object.entries(beside).map(
    ([name, other]) => `${name} ${shown(other)}, ${(time / other).toFixed(2)} times`,
  )
  console.log([name.padEnd(44), shown(time).padStart(10), ...others].join('   '))
}

const printRate = (name, rate) => console.log(name.padEnd(44), String(Math.round(rate)).padStart(7))

/** Goes through the ways in turn, several times, since a machine has moods; answers the least time of each. */
async function best(ways, rounds = 4) {
  const least = {}
  for (let i = 0; i < rounds; i++)
    for (const [name, way] of Object.entries(ways)) least[name] = Math.min(least[name] ?? Infinity, await way())
  return least
}

async function timed(work) {
  const begin = performance.now()
  await work()
  return performance.now() - begin
}

let running
const application = () => (running ??= startApplication())

/**
 * How long the main window's page takes for it. The work should move no large bytes between the page and its process:
 * the driver that we attach would get a copy of them.
 */
async function inPage(work, argument) {
  const page = await (await application()).page('index')
  await page.waitForFunction(() => globalThis.$mapi && globalThis.__test)
  const call = `(${work})(${JSON.stringify(argument)})`
  return page.evaluate(
    `(async () => { const begin = performance.now(); await ${call}; return performance.now() - begin })()`,
  )
}

/** When the page showed something for the first time, on the system's clock. */
async function drawn(page) {
  const paint = await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint')[0]?.startTime)
  return (await page.evaluate(() => performance.timeOrigin)) + (await paint.jsonValue())
}

/** Answers how long the browser takes to a window with one word in it. */
async function startBrowser() {
  const profile = mkdtempSync(join(folder, 'profile-'))
  const file = join(profile, 'page.html')
  writeFileSync(file, 'Hello')
  const screen = await virtualScreen()
  const args = [
    '--no-first-run',
    '--remote-debugging-port=0',
    `--user-data-dir=${profile}`,
    `--app=${pathToFileURL(file)}`,
  ]
  if (process.getuid?.() === 0) args.push('--no-sandbox', '--test-type')
  const begin = Date.now()
  const child = spawn(browserProgram(), args, { stdio: 'ignore', env: { ...process.env, ...screen.env } })
  const portFile = join(profile, 'DevToolsActivePort')
  const port = await until('the browser', () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0])
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const time = (await drawn(browser.contexts()[0].pages()[0])) - begin
  await browser.close()
  const ended = new Promise(resolve => child.once('exit', resolve))
  child.kill()
  await ended
  screen.end()
  return time
}

/** What a process and all below it have used so far. Linux counts it in hundredths of a second. */
function processorTime(pid) {
  const all = readdirSync('/proc').flatMap(name => {
    try {
      const fields = readFileSync(`/proc/${Number(name)}/stat`, 'utf8')
        .split(') ')
        .at(-1)
        .split(' ')
      return { pid: Number(name), parent: Number(fields[1]), time: 10 * (Number(fields[11]) + Number(fields[12])) }
    } catch {
      return []
    }
  })
  const sum = ({ pid, time }) =>
    all.filter(one => one.parent === pid).reduce((total, child) => total + sum(child), time)
  return sum(all.find(one => one.pid === pid))
}

const wanted = process.argv.slice(2)
for (const name of wanted.length ? wanted : Object.keys(benches)) await benches[name]()
await (await running)?.stop()
rmSync(folder, { recursive: true })
process.exit()
