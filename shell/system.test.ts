import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openWithSystem } from './system'

test('what Windows has opened for WSL is not told as a failure', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-system-'))
  onTestFinished(() => (vi.unstubAllEnvs(), rmSync(folder, { recursive: true })))
  writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nexit $1\n', { mode: 0o755 })
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)

  await expect(openWithSystem('4')).rejects.toThrow()
  vi.stubEnv('WSL_DISTRO_NAME', 'Ubuntu')
  await openWithSystem('4')
  await expect(openWithSystem('3')).rejects.toThrow()
})
