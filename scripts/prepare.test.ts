import { spawnSync } from 'node:child_process'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

const asNode18 = `data:text/javascript,Object.defineProperty(process.versions, 'node', { value: '18.20.8' })`

test.each([
  ['an old Node.js', 'folder', ['--import', asNode18], {}, 'needs Node.js 20.19'],
  ['a folder that cannot be built', 'a#b', [], {}, 'cannot be built where'],
  ['a desktop without X11', 'folder', [], { WAYLAND_DISPLAY: 'wayland-0', DISPLAY: '' }, 'XWayland'],
])('%s is refused before anything is installed', (_, name, options, env, reason) => {
  const place = mkdtempSync(join(tmpdir(), 'velmora-prepare-'))
  onTestFinished(() => rmSync(place, { recursive: true }))
  for (const part of ['scripts', 'shell', 'host']) cpSync(part, join(place, name, part), { recursive: true })
  const start = [...options, join(place, name, 'scripts/start.mjs')]
  // Nothing can be installed with such a PATH.
  const own = { PATH: '', VELMORA_DATA_ROOT: place, ...env }
  const { status, stderr } = spawnSync(process.execPath, start, { env: own, encoding: 'utf8' })
  expect({ status, stderr }).toEqual({ status: 1, stderr: expect.stringContaining(reason) })
})
