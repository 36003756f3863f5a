/*
 * Runs real page processes against a host that lives in the test itself. The setup bundles the
 * process program once into a temporary folder and answers the host's channels with arrays and
 * fixed values, which the tests read. Each test then opens a page of its own, whose worker starts
 * a process with its first call and talks to it over a real socket. The tests share the folder,
 * the collected log lines and the host's record, so a test that counts lines empties the list
 * first. Several use Unix shell commands, and one needs `prlimit`.
 */
import { spawn } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket as Socket } from 'ws'
import type { HostLink } from '../contract/link'
import type { Requests } from '../contract/request'
import { answer } from '../host/channels'
import { appEnv } from '../host/env'
import { startPageProcess, stopPageProcesses } from '../host/page-process'
import { startOf } from '../service/group'
import { endLeftovers, notesFolder } from '../service/leftovers'
import type { DesktopWindow } from '../shell/types'
import { createWorker, type Worker } from './worker'

/**
 * Log lines of all page processes as the host got them, label and data; `made` holds the hub files
 * that the host was told of.
 */
const lines: [string, unknown][] = []
const made: string[] = []
let folder: string
let program: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'page-process-'))
  // The data folder lies inside the temporary one, so that removing the latter at the end takes
  // everything along.
  Object.assign(appEnv, { isInit: true, appRoot: process.cwd(), dataRoot: join(folder, 'data'), dataRootDefault: '' })
  await mkdir(join(appEnv.dataRoot, 'logs'), { recursive: true })
  await endLeftovers(appEnv.dataRoot)
  // The dependencies are bundled too, since the program runs from a folder that has no
  // `node_modules` beside it. The folder is not emptied, as it already holds the data folder.
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: folder,
      emptyOutDir: false,
      rollupOptions: { input: { 'page-process': 'bridge/process/main.ts' } },
    },
  })
  program = join(folder, 'page-process.js')
  // The host's half of the channels: log lines and made files are only collected, and any config
  // request gets the same hub folder.
  answer<Pick<Requests, 'log:info' | 'log:error' | 'config:get' | 'db:listMade'>>({
    'log:info': (_from, label, data) => void lines.push([label, data]),
    'log:error': (_from, label, data) => void lines.push([label, data]),
    'config:get': () => join(folder, 'my hub'),
    'db:listMade': (_from, path) => void made.push(path),
  })
  // The browser's socket sends the page's origin by itself.
  globalThis.WebSocket = class extends Socket {
    /**
     * In Node.js the `ws` client sends no origin unless told to. A `maxPayload` of 0 lifts its
     * limit on the size of a message.
     */
    constructor(address: string) {
      super(address, { origin: 'file://', maxPayload: 0 })
    }
  } as unknown as typeof WebSocket
})

afterAll(async () => {
  // The processes end first, so that none still writes into the folder while it is being removed.
  await stopPageProcesses()
  await rm(folder, { recursive: true })
})

/** A window with its page's half of the bridge; `load` is what a reload does. */
function openPage() {
  // Stands for the window's events: `on` gives back the function that takes the listener off, and
  // `close` fires `closed` as a window would.
  const events = new EventEmitter()
  const window = {
    on(event: string, listener: () => void) {
      events.on(event, listener)
      return () => events.off(event, listener)
    },
  } as unknown as DesktopWindow
  const link = {
    facts: { platformName: 'linux' },
    // Whatever is requested, a new process starts for this same window, so a second `load` looks
    // to the host like a reload.
    request: () => startPageProcess(window, program),
  } as unknown as HostLink
  return { load: () => createWorker(link, async () => appEnv), close: () => events.emit('closed') }
}

/** Starts a program that leaves another one in the background, and answers the numbers of both. */
async function startTwo(shell: Worker['shell']) {
  // `$!` is the background `sleep` and `$$` the shell itself, so an output of "12 11" becomes [12,
  // 11]. The `wait` keeps the shell alive, and the promise resolves with the first output.
  return new Promise<number[]>(resolve =>
    shell.spawnShell('sleep 60 & echo $! $$; wait', {
      stdout: text => resolve(text.trim().split(' ').map(Number)),
    }),
  )
}

/**
 * `startOf` gives an empty text for a process that is gone, so the joined text is empty only once
 * all of them have ended.
 */
const untilEnded = (pids: number[]) => expect.poll(() => pids.map(startOf).join('')).toBe('')

test('a page works with files: texts, bytes, streams and lines, by data path too', async () => {
  const { file } = openPage().load()
  // The values wrap at 256, so item 37 is 259 - 256 = 3, and each possible byte occurs. The file
  // name below adds a space, `#`, `%` and a character outside ASCII.
  const bytes = Uint8Array.from({ length: 300_000 }, (_, i) => i * 7)
  await file.writeBuffer('a/数 #%.bin', bytes, { isDataPath: true })
  expect(await file.fullPath('a')).toBe(join(appEnv.dataRoot, 'a'))
  expect(Buffer.compare(bytes, (await file.readBuffer('a/数 #%.bin', { isDataPath: true }))!)).toBe(0)

  const path = join(folder, 'stream.txt')
  // The last line has no line break, and must be heard all the same.
  await file.writeStream(path, new Blob(['one\n', 'two']).stream())
  const heard: string[] = []
  await file.readLine(path, line => void heard.push(line))
  expect(heard).toEqual(['one', 'two'])
  expect(await file.hubRoot()).toBe(join(folder, 'my hub'))
  // `made` is handed over as the array itself, and the awaited save ends before the comparison, so
  // the path is in it by then.
  expect(made).toEqual([await file.hubSaveContent('a', { ext: 'txt' })])
  await expect(file.copy(join(folder, 'no'), path)).rejects.toThrow(/^Copy.FileNotFound - .*no$/)
  // This one runs in the page without its process, hence no `await`.
  expect(file.pathToName('/x/clip.mp4', false)).toBe('clip')
})

test('a program is a handle; its output reaches page and log, and what it printed last is not lost', async () => {
  const { shell } = openPage().load()
  const heard: string[] = []
  const program = await shell.spawnShell('read word; echo "got $word"; echo bad >&2', {
    stdout: text => void heard.push(text),
  })
  // The program stands still at `read word` until this line arrives through the handle.
  await program.send('数字\n')
  // The result joins both outputs, while `heard` has only what went to stdout.
  expect(await program.result()).toBe('got 数字\nbad\n')
  expect(heard).toEqual(['got 数字\n'])
  // Log lines reach the host by another way than the result reaches the page, and in batches, so
  // they may come later.
  await expect.poll(() => lines).toContainEqual(['App.spawnShell.exit', { code: 0, signal: null }])
  expect(lines).toContainEqual(['App.spawnShell.stderr', 'bad\n'])
  expect(await shell.spawnBinary('ffmpeg', ['-version'])).toContain('ffmpeg version')
  await expect(shell.spawnBinary('ffmpeg', ['-i', 'no'])).rejects.toThrow(
    /^command .*ffmpeg,-i,no failed with code \d+ : /,
  )
})

test('fifty megabytes of output keep their text and leave the host free', async () => {
  const { shell } = openPage().load()
  lines.length = 0
  // In processor time: what other programs take of a busy machine does not count.
  let longest = 0
  let last = process.cpuUsage()
  // Each tick takes the processor time since the tick before. Work that blocks the host delays the
  // tick and shows as one large value.
  const clock = setInterval(() => {
    const { user, system } = process.cpuUsage(last)
    longest = Math.max(longest, user + system)
    last = process.cpuUsage()
  }, 5)
  const size = 50_000_000
  // `head` cuts the output at exactly this many bytes, and as all of it is ASCII, characters and
  // bytes count the same.
  const program = await shell.spawnShell(`yes 0123456789 | head -c ${size}`)
  const text = () => lines.reduce((sum, [label, data]) => sum + (label.endsWith('stdout') ? String(data).length : 0), 0)
  await expect.poll(text).toBe(size)
  clearInterval(clock)
  // The unit is microseconds, so no stretch between two ticks may cost half a second.
  expect(longest).toBeLessThan(500_000)
  expect((await program.result()).length).toBe(size)
})

test('a page that packs an archive chooses the files and adds its own', async () => {
  const { file, misc } = openPage().load()
  const source = join(folder, 'pack')
  for (const name of ['in.txt', 'out.txt']) await file.write(join(source, name), name)
  await misc.zip(join(folder, 'a.zip'), source, {
    // Both functions stay in the page: the process calls them over the socket, and `archive` is a
    // handle whose operations are calls back.
    filter: ({ name }) => name !== 'out.txt',
    end: archive => archive.addBuffer(new TextEncoder().encode('more') as Buffer, 'more.txt'),
  })
  const entries: string[] = []
  await misc.unzip(join(folder, 'a.zip'), join(folder, 'unpacked'), {
    process: (event, entry) => void entries.push(`${event} ${entry.fileName}`),
  })
  expect(entries).toEqual(['start in.txt', 'end in.txt', 'start more.txt', 'end more.txt'])
  expect(await readFile(join(folder, 'unpacked', 'more.txt'), 'utf8')).toBe('more')
})

test('only the page that was told the secret gets in, and only once', async () => {
  const window = { on: () => () => {} } as unknown as DesktopWindow
  const address = await startPageProcess(window, program)
  // Changes just the last character, to 1 if it was 0 and otherwise to 0, so the address is sure
  // to differ.
  const wrong = address.replace(/.$/, last => (last === '0' ? '1' : '0'))
  const status = async (to: string, origin?: string) => {
    const socket = new Socket(to, { origin })
    // `ws` emits this event when the server answers the handshake with an ordinary HTTP status
    // instead of opening the socket.
    const refused = once(socket, 'unexpected-response').then(([, response]) => response.statusCode)
    return Promise.race([refused, once(socket, 'open').then(() => 'open')])
  }
  // The order matters: the refused tries come first and must not use up the address, then the
  // right one opens, after which even that is refused.
  expect(await status(wrong, 'file://')).toBe(403)
  expect(await status(address, 'http://127.0.0.1')).toBe(403)
  expect(await status(address)).toBe(403)
  expect((await fetch(address.replace('ws:', 'http:'))).status).toBe(403)
  expect(await status(address, 'file://')).toBe('open')
  expect(await status(address, 'file://')).toBe(403)
})

test.each(['reload', 'close', 'quit'])('programs of a page end with everything they started at its %s', async event => {
  const page = openPage()
  const pids = await startTwo(page.load().shell)
  expect(pids.map(startOf)).not.toContain('')
  // A new load alone starts nothing, so a call is made to bring up the next process for the
  // window.
  if (event === 'reload') await page.load().file.exists('/')
  else if (event === 'close') page.close()
  else await stopPageProcesses()
  await untilEnded(pids)
})

test('programs of a page process that was killed end at once', async () => {
  const { shell } = openPage().load()
  const pids = await startTwo(shell)
  // The parent of a shell that the process runs is the process itself. SIGKILL gives it no chance
  // to run its own ending, so its programs must end without its help.
  process.kill(Number((await shell.shell('echo $PPID')).stdout), 'SIGKILL')
  await untilEnded(pids)
})

test('a page process ends when its host was killed while it started', async () => {
  // The small host forks the program, writes its number and kills itself. The write is
  // synchronous, so that the number is out before the kill.
  const host = `const { pid } = require('child_process').fork(${JSON.stringify(program)}, { execArgv: [] })
    require('fs').writeSync(1, String(pid))
    process.kill(process.pid, 'SIGKILL')`
  const [pid] = await once(spawn(process.execPath, ['-e', host]).stdout, 'data')
  await untilEnded([Number(pid)])
})

test('the next start ends what a killed host has left, but no later process of the same number, and nothing of a host that lives', async () => {
  // Two programs that outlive their starter: `left` gets a note with its true start, `stranger`
  // one with another start, as if its number had been given out anew.
  const [left, stranger] = [0, 1].map(() => spawn('sleep', ['60'], { detached: true }).pid!)
  const notes = join(notesFolder(appEnv.dataRoot), 'page-99')
  await mkdir(notes)
  const note = (leader: number, start: string) =>
    writeFile(join(notes, String(leader)), JSON.stringify({ leader, start, mark: 'none' }))
  await note(left, startOf(left))
  await note(stranger, 'earlier')
  // The first pass works on a copy whose `host` note has not been rewritten, and must leave `left`
  // running.
  const copy = join(folder, 'copy')
  await cp(appEnv.dataRoot, copy, { recursive: true })
  await endLeftovers(copy)
  expect(startOf(left)).not.toBe('')

  // With a start that does not fit this process, the host of the note counts as gone although its
  // number is in use.
  await writeFile(join(notesFolder(appEnv.dataRoot), 'host'), `process ${process.pid} earlier`)
  await endLeftovers(appEnv.dataRoot)
  expect(startOf(left)).toBe('')
  expect(startOf(stranger)).not.toBe('')
  // It was rightly spared, so the test has to end it.
  process.kill(stranger)
})

test('without room on the disk a page is told so and keeps its old files', async () => {
  const { file, shell, misc } = openPage().load()
  const bytes = new Uint8Array(3_000_000)
  const [source, target] = [join(folder, 'large'), join(folder, 'kept')]
  // The large file and its archive are made before the limit is set, as both writes have to
  // succeed.
  await file.writeBuffer(source, bytes)
  await misc.zip(join(folder, 'large.zip'), folder, { filter: ({ name }) => name === 'large' })
  await file.write(target, 'old')
  // Compared at the end, to show that no failed write leaves a partial file in the folder.
  const before = (await file.list(folder)).length
  // For this one process files end at a megabyte, which it meets like a disk that is full.
  await shell.shell('prlimit --fsize=1000000 --pid $PPID')
  await expect(file.writeBuffer(target, bytes)).rejects.toThrow('EFBIG')
  await expect(file.writeStream(target, new Blob([bytes]).stream())).rejects.toThrow('EFBIG')
  await expect(file.copy(source, target, { overwrite: true })).rejects.toThrow('EFBIG')
  await expect(file.hubSave(source)).rejects.toThrow('EFBIG')
  await expect(misc.unzip(join(folder, 'large.zip'), folder)).rejects.toThrow('EFBIG')
  expect(await file.read(target)).toBe('old')
  expect((await file.stat(source)).size).toBe(bytes.length)
  expect((await file.list(folder)).length).toBe(before)
})
