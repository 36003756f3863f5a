import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/** A first start in a new folder, where nothing can be installed but what the test puts there. */
function freshMachine(name = 'folder') {
  const place = mkdtempSync(join(tmpdir(), 'velmora-prepare-'))
  onTestFinished(() => rmSync(place, { recursive: true }))
  for (const part of ['scripts', 'shell', 'host']) cpSync(part, join(place, name, part), { recursive: true })
  const programs = join(place, 'programs')
  mkdirSync(programs)
  return {
    install: (program: string, prints = '') =>
      writeFileSync(join(programs, program), `#!/bin/sh\necho "${prints}"`, { mode: 0o755 }),
    start(options: string[] = [], env = {}) {
      const own = { PATH: programs, VELMORA_DATA_ROOT: place, DISPLAY: ':0', ...env }
      const start = [...options, join(place, name, 'scripts/start.mjs')]
      const { status, stderr } = spawnSync(process.execPath, start, { env: own, encoding: 'utf8' })
      return { status, stderr }
    },
  }
}

const refusal = (reason: string) => ({ status: 1, stderr: expect.stringContaining(reason) })

const pretend = (name: string, value: string) => [
  '--import',
  `data:text/javascript,Object.defineProperty(process${name}, { value: '${value}' })`,
]

test.each([
  ['macOS', 'folder', pretend(`, 'platform'`, 'darwin'), {}, 'starts on Linux only'],
  ['an old Node.js', 'folder', pretend(`.versions, 'node'`, '18.20.8'), {}, 'needs Node.js 20.19'],
  ['a folder that cannot be built', 'a#b', [], {}, 'cannot be built where'],
  ['a desktop without X11', 'folder', [], { WAYLAND_DISPLAY: 'wayland-0', DISPLAY: '' }, 'XWayland'],
])('%s is refused before anything is installed', (_, name, options, env, reason) => {
  expect(freshMachine(name).start(options, env)).toEqual(refusal(reason))
})

test('an ffmpeg that makes no H.264 counts as missing, also when it comes in the place of another one', () => {
  const { install, start } = freshMachine()
  for (const program of ['python3', 'make', 'zenity', 'xdg-open', 'chromium', 'ffprobe']) install(program)
  install('ffmpeg', 'V....D libopenh264')
  expect(start()).toEqual(refusal('g++, ffmpeg.\nFedora'))
  install('g++')
  install('ffmpeg', 'V....D libx264')
  expect(start()).toEqual(refusal('npm ci')) // which is missing, too
  install('ffmpeg', 'V....D libopenh264')
  expect(start()).toEqual(refusal('programs: ffmpeg.\nFedora'))
})
