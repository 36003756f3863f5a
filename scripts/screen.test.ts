import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { virtualScreen } from './screen.mjs'

test('a virtual display whose socket went with another one is made anew', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-screen-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const program = join(folder, 'program')
  const script = `#!/bin/sh\nmkdir ${folder}/begun || exec Xvfb "$@"\necho 60000 >&3\nexec sleep 60`
  writeFileSync(program, script, { mode: 0o755 })
  const { env, end } = await virtualScreen(program)
  expect(existsSync(env.DISPLAY.replace(':', '/tmp/.X11-unix/X'))).toBe(true)
  end()
})
